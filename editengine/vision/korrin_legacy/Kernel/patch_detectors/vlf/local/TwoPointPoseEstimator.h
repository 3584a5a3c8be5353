#pragma once

#include "tracking/vde/Pose.h"

// The pose of a head from the direction in which one of its points lies from another. Each point belongs to a 3-D model
// of some landmarks, which is laid onto those of the face.
class vlf_TwoPointPoseEstimator : public vde_PoseEstimator {
  ebs_CLASS(vlf_TwoPointPoseEstimator);

  void fields(ebs_Fields& fieldsA) override;
  // Throws without the models or their points.
  void process(const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA) const override;

 private:
  ebs_ObjectRef graph1E;  // egp_SpatialGraphs
  ebs_ObjectRef graph2E;
  int32 id1E = 0;
  int32 id2E = 0;
  bool sphericZCorrectionE = false;  // takes the depth from the points' distance in the model
};
