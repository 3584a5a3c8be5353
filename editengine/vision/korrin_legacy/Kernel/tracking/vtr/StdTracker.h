#pragma once

#include "tracking/vtr/Filter.h"
#include "tracking/vtr/Flow.h"
#include "tracking/vtr/Revisor.h"
#include "tracking/vtr/ScanTracker.h"

// Follows one face, the strongest that its detector finds. Between detections the flow moves the landmarks, the revisor
// measures them anew from time to time, and the filter smooths them; each of the three may be missing. The face's track
// id is always 0.
class vtr_StdTracker : public vtr_ScanTracker {
  ebs_CLASS(vtr_StdTracker);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  int32 process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const override;

  // False without a filter, which is what smooths.
  bool setSmoothness(float smoothnessA) override;
  bool setQuality(float qualityA) override;

  mutable ebs_RefTo<vtr_Revisor> revisorE;  // is given the detector when it needs one
  ebs_RefTo<vtr_Flow> flowE;
  ebs_RefTo<vtr_Filter> filterE;
  vtr_Range graphSimThrE;       // as in vtr_StdTrack
  vtr_Range revisionIntervalE;  // in seconds; the greater the quality, the shorter

 protected:
  void restart() const override;

 private:
  struct State {
    egp_SpatialGraph graph;
    double confidence = -1;
    double revisionTime = kNever;  // of the last revision
  };

  bool isTracking() const { return stateE->confidence > 0; }
  // Whether the landmarks are so far from the present ones that they replace them.
  bool isMoved(const egp_SpatialGraph& graphA) const;
  // Moves the landmarks into the image; false when they are to be revised.
  bool follow(const eim_Image& imageA, double timeA) const;
  void revise(const eim_Image& imageA, double timeA) const;
  void detect(const eim_Image& imageA, double timeA) const;

  mutable ert_Scratch<State> stateE;
};
