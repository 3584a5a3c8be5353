#include "recognition/vfr/VbfLandmarker.h"

#include "foundation/ebs/ObjectCollection.h"
#include "recognition/vfr/Face.h"

void vfr_VbfLandmarker::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("detector =  ", detectorE);
  fieldsA("sdk graph = ", sdkGraphE);
}

std::vector<const vbf_LocalDetector*> vfr_VbfLandmarker::detectors() const {
  constexpr char kSignature[] = "void vfr_VbfLandmarker::inProcess() const";
  if (!detectorE) throw ert_Error("%s:\ndetector is missing", kSignature);
  std::vector<const vbf_LocalDetector*> detectors;
  const auto add = [&](const ebs_Object& object) {
    detectors.push_back(dynamic_cast<const vbf_LocalDetector*>(&object));
    if (!detectors.back()) {
      throw ert_Error("%s:\nIncorrect detector attached '%s'", kSignature, object.classId().name());
    }
  };
  const auto* const collection = dynamic_cast<const ebs_ObjectCollection*>(detectorE.ptr());
  if (!collection || collection->size() == 0) add(*detectorE);
  for (int32 i = 0; collection && i < collection->size(); ++i) add(collection->object(i));
  return detectors;
}

void vfr_VbfLandmarker::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const std::vector<const vbf_LocalDetector*> detectors = this->detectors();
  float sum = 0;
  for (const vbf_LocalDetector* const detector : detectors) sum += detector->process(image, graph, graph);

  if (sdkGraphE) {
    egp_SpatialGraph sdkGraph = *sdkGraphE;
    sdkGraph.mapXY(vfr_faceMap(sdkGraph, graph));
    carrier.set(epi_TOOLKIT_GRAPH, sdkGraph);
  }
  carrier.setConfidence(sum / detectors.size());
  carrier.setApproved(true);
}
