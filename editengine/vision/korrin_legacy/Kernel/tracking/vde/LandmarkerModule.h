#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "tracking/epi/Module.h"

// Refines the landmarks that a detector or tracker left in the carrier (epi_MAIN_SPATIAL_GRAPH), and tells from them
// what else callers want to know: pose, confidence, the toolkit graph, the box, lighting and surface. The carrier is
// approved then. Only the local detector is needed.
class vde_LandmarkerModule : public epi_Module {
  ebs_CLASS(vde_LandmarkerModule);

  void fields(ebs_Fields& fieldsA) override;

  bool allowColorE = false;
  ebs_ObjectRef localDetectorE;     // a vde_LocalDetector
  ebs_ObjectRef graphOperatorE;     // an egp_GraphOperator
  ebs_ObjectRef poseEstimatorE;     // a vde_PoseEstimator
  ebs_ObjectRef lightEstimatorE;    // a vde_LightEstimator
  ebs_ObjectRef surfaceEstimatorE;  // a vde_SurfaceEstimator
  ebs_ObjectRef confMapE;           // an ets_ScalarOperator
  ebs_ObjectRef sdkGraphE;          // an egp_SpatialGraph: which landmarks callers get, warped onto those found
  ebs_ObjectRef boxParamE;          // a vde_BoxParam, for the toolkit graph

 protected:
  void inProcess() const override;
};
