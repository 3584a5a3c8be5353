#include "recognition/vfr/VdeLandmarker.h"

#include <cmath>

#include "patch_detectors/vpf/LocalDetector.h"
#include "recognition/vfr/Face.h"
#include "tracking/vde/LocalDetectorSequence.h"
#include "tracking/vde/Pose.h"

namespace {

constexpr char kInProcess[] = "void vfr_VdeLandmarker::inProcess() const";

}  // namespace

void vfr_VdeLandmarker::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(105, staticClassId());
  fieldsA("detector =        ", detectorE);
  fieldsA("pose estimator =  ", poseEstimatorE, 104);
  fieldsA("sdk graph =       ", sdkGraphE);
  fieldsA("depth sdk graph = ", depthSdkGraphE, 105);
  fieldsA("conf exp =        ", confExpE, 101);
  fieldsA("allow color =     ", allowColorE, 103);
  if (fieldsA.reading() && fieldsA.version() <= 101) convertCollection();
}

// Older models have a collection of detectors that work one after the other. Each may itself be a collection, of
// detectors for some of the landmarks.
void vfr_VdeLandmarker::convertCollection() {
  const auto* const detectors = dynamic_cast<const ebs_ObjectCollection*>(detectorE.ptr());
  if (!detectors || detectors->size() == 0) return;
  const auto sequence = ert_make<vde_LocalDetectorSequence>();
  for (int32 i = 0; i < detectors->size(); ++i) {
    const ebs_Object& detector = detectors->object(i);
    if (dynamic_cast<const vde_LocalDetector*>(&detector)) {
      sequence->sequenceE.append(detector);
    } else if (dynamic_cast<const ebs_ObjectCollection*>(&detector)) {
      sequence->sequenceE.append(vpf_LocalDetector(detector));
    } else {
      throw ert_Error("%s:\nInvalid detector object (%s)", "esm_InStream& vfr_VdeLandmarker::read( esm_InStream& inA )",
                      detector.classId().name());
    }
  }
  detectorE.share(sequence);
}

void vfr_VdeLandmarker::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  const eim_ImagePtr image = epi_mainImage(carrier.entries(), allowColorE);
  if (!detectorE) throw ert_Error("%s:\ndetector is missing", kInProcess);
  const auto* const detector = dynamic_cast<const vde_LocalDetector*>(detectorE.ptr());
  if (!detector) {
    throw ert_Error("%s:\nIncorrect detector attached '%s'", kInProcess, detectorE->classId().name());
  }
  egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const float found = detector->process(*image, graph, graph);
  if (poseEstimatorE) {
    const auto* const estimator = dynamic_cast<const vde_PoseEstimator*>(poseEstimatorE.ptr());
    if (!estimator) {
      throw ert_Error("%s:\nIncorrect pose estimator attached '%s'", kInProcess, poseEstimatorE->classId().name());
    }
    ets_Float3DMat pose;
    estimator->process(graph, pose);
    graph.principalMatE = pose;
    const ets_Float3DVec angles = vde_poseVec(pose, vde_ROLL_TILT_PAN);
    carrier.set(epi_POSE_INFO, ets_FloatVec{angles.x, angles.y, angles.z});
  }
  if (sdkGraphE) carrier.set(epi_TOOLKIT_GRAPH, toolkitGraph(graph));

  const auto confidence = static_cast<float>(std::pow(double(std::max(0.0f, found)), double(confExpE)));
  carrier.setConfidence(confidence);
  carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES).create<ebs_FloatObj>("lm-conf").valueE = confidence;
  carrier.setApproved(true);
}

egp_SpatialGraph vfr_VdeLandmarker::toolkitGraph(const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph toolkitGraph = sdkGraphE.object<egp_SpatialGraph>();
  if (depthSdkGraphE) toolkitGraph.transform(graphA.principalMatE, toolkitGraph.center());
  toolkitGraph.mapXY(vfr_faceMap(toolkitGraph, graphA));
  toolkitGraph.principalMatE = graphA.principalMatE;
  return toolkitGraph;
}
