#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "tracking/vde/LocalDetector.h"

// Local detectors one after the other, each on what the one before it found. The confidence is their mean.
class vde_LocalDetectorSequence : public vde_LocalDetector {
  ebs_CLASS(vde_LocalDetectorSequence);

  void fields(ebs_Fields& fieldsA) override;
  ets_Float2DVec refPose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  ebs_ObjectList sequenceE;
};

// Local detectors side by side on the same landmarks. By the fusion method, the result is
//   "max conf" or none   the one of the highest confidence
//   "append nodes"       the nodes of all
//   "fuse graphs"        the nodes of all that have a confidence, shared ones at the mean weighted by it
// and, when the confidence is negative, the landmarks as they were, with confidence 0.
class vde_LocalDetectorPrlArr : public vde_LocalDetector {
  ebs_CLASS(vde_LocalDetectorPrlArr);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { arrE.release(); }
  ets_Float2DVec refPose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  ebs_ObjectRef arrE;  // an ebs_ObjectCollection
  ebs_String fusionMethodE;
};
