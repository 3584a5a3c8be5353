#pragma once

#include "network_detectors/vtp/TopologyFit.h"
#include "tracking/vde/LocalDetector.h"

// Finds the landmarks of a face in a sequence of steps: topology detectors observe landmarks; a topology fit reconciles
// everything observed so far with the shape of faces, and so places the landmarks for the steps behind it. All work on
// a crop of the image, in which large faces are reduced to the same size.
//
// With a symmetry map, detectors that allow it also look at the mirrored crop, where a right eye passes for a left one.
class vtp_LocalTopologyDetector : public vde_LocalDetector {
  ebs_CLASS(vtp_LocalTopologyDetector);

  void fields(ebs_Fields& fieldsA) override;

  // Returns the sum of the detectors' confidences, which has no limit.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;

  ebs_RefTo<vtp_Topology> topologyE;
  ebs_RefTo<vde_PoseEstimator> poseEstimatorE;                          // none: the input graph tells its pose
  ebs_RefTo<vde_RefDistance> cropDistanceE{vde_RefDistance(0, 1, 40)};  // of two landmarks in the crop
  ets_Float3DVec cropOffsetE;                                           // from the centre of the mean shape
  int32 cropWidthE = 200;
  int32 cropHeightE = 200;
  ebs_ObjectRef symmetryMapE;          // an ebs_ObjectISet, as vtp_symmetryMap makes it, or none
  ebs_RefTo<ebs_ObjectArr> sequenceE;  // of vtp_Detector, vtp_TopologyFit, and the ebs_StringObj "reset detection"

 private:
  void configureSequence(const ebs_ObjectRef& overridesA);
  // Cuts the face that the graph places out of the image. Returns the way from the image to the crop.
  ets_Float3DAlt cut(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA, eim_ByteImage& cropA) const;
};
