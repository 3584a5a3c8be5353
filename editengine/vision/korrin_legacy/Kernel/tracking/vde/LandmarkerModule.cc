#include "tracking/vde/LandmarkerModule.h"

#include "foundation/ebs/Fields.h"
#include "mathematics/egp/Alignment.h"
#include "mathematics/egp/GraphOperators.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/Estimators.h"
#include "tracking/vde/LocalDetector.h"
#include "tracking/vde/Pose.h"

void vde_LandmarkerModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(103, staticClassId());
  fieldsA.block([&] {
    fieldsA("allow color =       ", allowColorE);
    fieldsA("local detector =    ", localDetectorE);
    fieldsA("graph operator =    ", graphOperatorE, 103);
    fieldsA("pose estimator =    ", poseEstimatorE);
    fieldsA("light estimator =   ", lightEstimatorE, 101);
    fieldsA("surface estimator = ", surfaceEstimatorE, 102);
    fieldsA("conf map =          ", confMapE);
    fieldsA("sdk graph =         ", sdkGraphE);
    fieldsA("box param =         ", boxParamE);
  });
}

void vde_LandmarkerModule::inProcess() const {
  if (!localDetectorE) {
    throw ert_Error("%s:\ndetector is missing", "void vde_LandmarkerModule::inProcess() const");
  }
  epi_CommonDCR& carrier = dcr();
  const eim_ImagePtr image = epi_mainImage(carrier.entries(), allowColorE);
  egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);

  float confidence = localDetectorE.object<vde_LocalDetector>().process(*image, graph, graph);
  if (graphOperatorE) graphOperatorE.object<egp_GraphOperator>().process(graph);
  if (poseEstimatorE) {
    ets_Float3DMat pose;
    poseEstimatorE.object<vde_PoseEstimator>().process(graph, pose);
    graph.principalMatE = pose;
  }
  if (lightEstimatorE) {
    carrier.set(epi_LIGHT_INFO, lightEstimatorE.object<vde_LightEstimator>().process(*image, graph));
  }
  if (surfaceEstimatorE) {
    carrier.set(epi_SURFACE_GRAPH, surfaceEstimatorE.object<vde_SurfaceEstimator>().surface(graph));
  }
  const ets_Float3DVec angles = vde_poseVec(graph.principalMatE, vde_ROLL_TILT_PAN);
  carrier.set(epi_POSE_INFO, ets_FloatVec{angles.x, angles.y, angles.z});

  egp_SpatialGraph toolkitGraph = graph;
  if (sdkGraphE) {
    toolkitGraph = sdkGraphE.object<egp_SpatialGraph>();
    ege_RBFMap3D map;
    egp_initRBFMap3D(toolkitGraph, graph, map, ets_RIGID, ege_RBF_LINEAR);
    toolkitGraph.map(map);
    toolkitGraph.principalMatE = graph.principalMatE;
  }
  carrier.set(epi_TOOLKIT_GRAPH, toolkitGraph);
  if (boxParamE) carrier.set(epi_TOOLKIT_BOUNDING_BOX, boxParamE.object<vde_BoxParam>().box(toolkitGraph));

  if (confMapE) confidence = confMapE.object<ets_ScalarOperator>().map(confidence);
  carrier.setConfidence(confidence);
  carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES).create<ebs_FloatObj>("lm-conf").valueE = confidence;
  carrier.set<ebs_IntObj>(epi_LM_ID).valueE = moduleIdE;
  carrier.setApproved(true);
}
