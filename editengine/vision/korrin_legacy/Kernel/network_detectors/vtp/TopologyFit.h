#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "network_detectors/vtp/Detection.h"
#include "network_detectors/vtp/Topology.h"
#include "tracking/vde/Pose.h"

// Fits the shape of a face to landmarks that were seen in an image, by least squares: first its pose, then the
// positions of all landmarks that reconcile the shape, so turned, with what was seen.
//
// Observations must have the ids of the topology, in its order. Where equations have no solution a fit returns kNoFit
// and throws nothing.
class vtp_TopologyFit : public vde_PoseEstimator {
  ebs_CLASS(vtp_TopologyFit);

  static constexpr float kNoFit = std::numeric_limits<float>::max();
  // Whether a fit gave its results. Also the sums of a bad one tell nothing.
  static bool isGood(float residualA) { return residualA <= 1e30; }

  void fields(ebs_Fields& fieldsA) override;

  // The rotation and scale with which the picture of the mean shape lies on the observations. Each iteration improves
  // rigidA; so it holds something even without a solution.
  static float fit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, int32 iterationsA,
                   ets_Float3DMat& rigidA);
  // The positions of all landmarks; returns their error. The isotropic fit is faster: it takes each pair of landmarks
  // for equally firm in all directions, and draws the depth towards 0 as if that had been seen.
  static float fit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA);
  static float isotropicFit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA);

  // The pose of the own topology.
  ets_Float3DMat rigidMat(const vtp_Detection& detectionA) const;
  ets_Float3DMat rigidMat(const egp_SpatialGraph& graphA) const;
  // The same without its scale.
  void process(const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA) const override;

  // Pose and positions. They stay as they are when there is no fit.
  float fitGraph(const vtp_Detection& detectionA, ets_Float3DMat& poseA, egp_SpatialGraph& graphA) const;

  // Takes the topology in the size that the face of the graph has.
  void setTopology(const vtp_Topology& topologyA, const egp_SpatialGraph& graphA);

  ebs_RefTo<vtp_Topology> topologyE;
  float defaultStdDevE = 1;  // of the nodes of a graph, in pixels
  int32 rigidIterationsE = 10;
  bool isotropicFitE = false;
};
