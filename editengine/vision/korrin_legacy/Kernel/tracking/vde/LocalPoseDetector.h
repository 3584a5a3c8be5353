#pragma once

#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectRef.h"
#include "tracking/vde/LocalDetector.h"

// Runs a local detector for heads whose pose is near the one that it is made for, and if asked also on the mirrored
// landmarks, which serves heads turned to the other side. Other landmarks stay as they are, with confidence 0.
class vde_LocalPoseDetector : public vde_LocalDetector {
  ebs_CLASS(vde_LocalPoseDetector);

  void fields(ebs_Fields& fieldsA) override;
  // With pan 0 when both sides are served.
  ets_Float2DVec refPose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  // Gives each landmark the id of its partner on the other side, and turns the pose's pan round. The positions stay.
  void mirrorNodeIds(egp_SpatialGraph& graphA) const;
  // Pairs of the ids whose names differ in "Left" and "Right" alone.
  ebs_IntArr idMap(const ebs_IntAssoc& assocA) const;

  ebs_ObjectRef detectorE;
  // An ebs_IntArr of pairs of ids: left, right, left, right, ... Streams may hold an ebs_IntAssoc of names instead.
  ebs_ObjectRef nodeIdMapE;
  bool enforcePanSymmetryE = false;
  // In degrees, the greatest difference from the detector's pose.
  float tiltDevE = 0;
  float panDevE = 0;
};
