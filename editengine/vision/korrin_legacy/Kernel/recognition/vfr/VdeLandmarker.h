#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "tracking/epi/Module.h"

// Moves the landmarks that a face finder left in the carrier (epi_MAIN_SPATIAL_GRAPH) to where a vde_LocalDetector
// finds them, and approves the carrier. Its confidence becomes the detector's, which also stands among the attributes,
// as "lm-conf".
class vfr_VdeLandmarker : public epi_Module {
  ebs_CLASS(vfr_VdeLandmarker);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  void inProcess() const override;

 private:
  void convertCollection();
  egp_SpatialGraph toolkitGraph(const egp_SpatialGraph& graphA) const;

  ebs_ObjectRef detectorE;
  ebs_ObjectRef poseEstimatorE;  // a vde_PoseEstimator or none
  ebs_ObjectRef sdkGraphE;       // an egp_SpatialGraph or none: which landmarks callers get, warped onto those found
  bool depthSdkGraphE = false;   // whether it has depth, so that it must be turned like the head first
  float confExpE = 1;            // the detector's confidence is raised to this power
  bool allowColorE = false;
};
