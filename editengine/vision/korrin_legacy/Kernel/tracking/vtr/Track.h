#pragma once

#include "tracking/vde/TrackInfo.h"
#include "tracking/vtr/Filter.h"
#include "tracking/vtr/Flow.h"
#include "tracking/vtr/Range.h"
#include "tracking/vtr/Revisor.h"

// One of the objects that a vtr_MultiTracker follows. Where it is now is working state: copies start without it.
class vtr_Track : public ebs_Object {
  ebs_ABSTRACT_CLASS(vtr_Track);

  vtr_Track() = default;
  vtr_Track(const vtr_Track&) = default;

  virtual const egp_SpatialGraph& graph() const = 0;
  // Not positive once the object is lost.
  virtual float confidence() const = 0;
  virtual int32 trackId() const = 0;
  vde_TrackInfo trackInfo() const { return {graph(), trackId(), confidence()}; }

  // Both from 0 to 1.
  virtual void quality(float qualityA) = 0;
  virtual void smoothness(float smoothnessA) = 0;

  // Begins with an object that was found in this image. The detector stays the caller's, who keeps it. Times are in
  // seconds and never negative.
  virtual void init(vde_Detector* detectorPtrA, const eim_Image& imageA, const egp_SpatialGraph& graphA,
                    float confidenceA, double timeA, int32 idA) = 0;
  using ebs_Object::init;
  // Follows the object into the next image. Returns the confidence.
  virtual float process(const eim_Image& imageA, double timeA) = 0;
  // Takes note of where the object was detected in this image, which has been processed.
  virtual void inject(const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA, double timeA) = 0;

  // As for trackers.
  virtual void attachSharedData(ebs_Object&) {}
  virtual void detachSharedData(ebs_Object&) {}
};

// Moves the landmarks by its flow, has them revised from time to time or when the flow loses them, and smooths them.
class vtr_StdTrack : public vtr_Track {
  ebs_CLASS(vtr_StdTrack);

  void fields(ebs_Fields& fieldsA) override;

  const egp_SpatialGraph& graph() const override { return stateE->graph; }
  float confidence() const override { return stateE->confidence; }
  int32 trackId() const override { return stateE->id; }

  void quality(float qualityA) override { qualityE = qualityA; }
  void smoothness(float smoothnessA) override;

  void init(vde_Detector* detectorPtrA, const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA,
            double timeA, int32 idA) override;
  void init() const override;
  float process(const eim_Image& imageA, double timeA) override;
  // Changes nothing when the landmarks are nearly the same.
  void inject(const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA, double timeA) override;

  void attachSharedData(ebs_Object& dataA) override;
  void detachSharedData(ebs_Object& dataA) override;

  ebs_RefTo<vtr_Revisor> revisorE;  // required
  ebs_RefTo<vtr_Flow> flowE;        // required
  ebs_RefTo<vtr_Filter> filterE;
  // From this similarity on, landmarks that are measured anew count as the same and those from the flow stay; smoothed
  // ones must be more alike. The smoother, the lower.
  vtr_Range graphSimThrE;
  vtr_Range revisionIntervalE;  // in seconds; the greater the quality, the shorter
  float qualityE = 0.5;
  float smoothnessE = 0.1f;

 private:
  struct State {
    vde_Detector* detector = nullptr;
    double revisionTime = 0;  // of the last revision
    egp_SpatialGraph graph;
    float baseConfidence = 0;  // when the landmarks were last measured
    float confidence = 0;
    int32 id = 0;
  };

  // Goes on from landmarks that were measured in this image.
  void restart(const eim_Image& imageA, const egp_SpatialGraph& graphA, float confidenceA, double timeA);
  void revise(const eim_Image& imageA, double timeA);

  ert_Scratch<State> stateE;
};
