#include "recognition/vfr/VdeFaceFinder.h"

#include "tracking/vde/Commands.h"
#include "tracking/vde/Pose.h"

void vfr_VdeFaceFinder::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(104, staticClassId());
  fieldsA("detector =  ", detectorE);
  rollSearchE.fields(fieldsA, 101);
  fieldsA("allow color =           ", allowColorE, 104);
  fieldsA("place graph list into dcr = ", placeGraphListIntoDcrE, 102);
  fieldsA("scan region = ", scanRegionE, 103);
}

vde_Detector& vfr_VdeFaceFinder::detector(const char* signatureA) const {
  return vfr_FaceFinder::detector<vde_Detector>(signatureA, "be vde_Detector");
}

bool vfr_VdeFaceFinder::canExecute(const ebs_String& commandA) const {
  if (commandA == "set max objects") {
    return detectorE && detectorE->classId().name() == std::string_view("vcf_PrecisionDetector");
  }
  return commandA == "set range" || commandA == "set region" || commandA == "set sensitivity" ||
         vfr_FaceFinder::canExecute(commandA);
}

bool vfr_VdeFaceFinder::run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) {
  const float* const values = static_cast<const float*>(argPtrA);
  if (commandA == "set range") {
    detector(signatureA).setRange(values[0], std::max(values[0], values[1]));
  } else if (commandA == "set region") {
    scanRegionE = vde_commandRegion(argPtrA, signatureA);
  } else if (commandA == "set sensitivity") {
    detector(signatureA).changeSensitivity(values[0]);
  } else if (commandA == "set max objects") {
    detector(signatureA).changeMaxObjects(*static_cast<const int32*>(argPtrA));
  } else {
    return false;
  }
  return true;
}

void vfr_VdeFaceFinder::inProcess() const {
  constexpr char kSignature[] = "void vfr_VdeFaceFinder::inProcess() const";
  vde_Detector& detector = this->detector(kSignature);
  const eim_Image& image = resultsE->begin(dcr(), allowColorE);
  vde_DetInfoArr infos;
  if (rollSearchE.delegate(detector)) {
    detector.process(image, scanRegionE, infos);
  } else {
    const auto refuse = [&](const char* whatA) {
      throw ert_Error("%s:\nDetectors with external roll handling do not support %s", kSignature, whatA);
    };
    if (allowColorE) refuse("color. Set allowColorE = false");
    if (!scanRegionE.isEmpty()) refuse("scan-sub-regions. Set region to (0,0,0,0)");
    rollSearchE.process(detector, image, infos);
  }
  resultsE->set(infos);
}

void vfr_VdeFaceFinder::outProcess() const {
  const vde_DetInfo* const info = resultsE->next(dcr());
  if (!info) return;
  const vde_Detector& detector = this->detector("void vfr_VdeFaceFinder::outProcess() const");
  const auto place = [&](const vde_DetInfo& infoA, egp_SpatialGraph& graphA) {
    if (detector.graph(infoA, graphA)) return true;
    detector.placeRefGraph(infoA, graphA);
    return false;
  };
  ebs_ObjectRef object(detector.graphClassId());
  egp_SpatialGraph& graph = object.object<egp_SpatialGraph>();
  if (!place(*info, graph)) {
    graph.principalMatE = vde_poseMat({info->tiltE, info->panE, info->rollE}, vde_ROLL_PAN_TILT);
  }
  put(*info, info->box(detector.width(), detector.height()), graph);
  if (!placeGraphListIntoDcrE) return;
  const auto graphs = ert_make<ebs_ObjectList>();
  for (const vde_DetInfo& face : resultsE->infosE) {
    if (face.actE > 0) place(face, graphs->append(egp_SpatialGraph()).object<egp_SpatialGraph>());
  }
  dcr().set(epi_GRAPH_LIST).share(graphs);
}
