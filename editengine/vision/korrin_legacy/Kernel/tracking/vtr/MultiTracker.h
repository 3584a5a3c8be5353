#pragma once

#include <vector>

#include "tracking/vde/BoxParam.h"
#include "tracking/vtr/ScanTracker.h"
#include "tracking/vtr/Track.h"

// Multi-object tracking: follows all objects that its detector finds, each with a track of its own. The detector runs
// when the detection interval has passed, when a track has lost its object, and while there is no track. What it finds
// is matched with the tracks (data association); those that it does not confirm end, and the rest of its detections
// begin new ones.
//
// The tracks are handed out in the order in which they began. Each has an id, from 0 on, that none had before; an
// object that was lost and comes back has a new one.
class vtr_MultiTracker : public vtr_ScanTracker {
  ebs_CLASS(vtr_MultiTracker);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  // When nothing is tracked, infoArrA is whatever the detector gave, with the id -1. Throws when there are more than
  // 3000 objects, or 100 landmarks for each of so many.
  int32 process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const override;

  // Both concern the tracks that begin from now on. The first returns false.
  bool setSmoothness(float smoothnessA) override;
  bool setQuality(float qualityA) override;

  void attachSharedData(ebs_Object& dataA) override;
  void detachSharedData(ebs_Object& dataA) override;

  ebs_RefTo<vtr_Track> trackE;           // of which all tracks are clones, required
  float matchGraphSimThrE = 0;           // from which a detection can be a track's object
  float identityGraphSimThrE = 0;        // above which two tracks follow the same object; the older one stays
  ebs_RefTo<vde_BoxParam> blindRegionE;  // the part around each track that the detector leaves out, if it can

 protected:
  void restart() const override;

 private:
  struct Track {
    vtr_Track& operator*() const { return static_cast<vtr_Track&>(*object); }
    vtr_Track* operator->() const { return &**this; }

    ebs_ObjectPtr object;      // a vtr_Track
    bool isConfirmed = false;  // by the last detection
  };
  struct State {
    std::vector<Track> tracks;  // the oldest first
    int32 nextId = 0;
  };

  // Moves all tracks into the image; false when one has lost its object.
  bool follow(const eim_Image& imageA, double timeA) const;
  // Returns what the detector gives, and updates the tracks by it.
  vde_DetInfoArr detect(const eim_Image& imageA, double timeA) const;
  // Hides the tracks' objects from the detector; false when it cannot.
  bool blind(vde_Detector& detectorA) const;
  // Gives each track the detection that is most like it, the best pairs first. Removes these from the array.
  void match(const eim_Image& imageA, double timeA, std::vector<vde_TrackInfo>& detectedA) const;
  void begin(const eim_Image& imageA, double timeA, const vde_TrackInfo& detectedA) const;
  void mergeDuplicates() const;

  mutable ert_Scratch<State> stateE;
  ert_Scratch<ebs_Object*> sharedDataE;
};
