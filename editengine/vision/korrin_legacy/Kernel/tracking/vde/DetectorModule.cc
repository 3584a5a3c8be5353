#include "tracking/vde/DetectorModule.h"

#include "foundation/ebs/Fields.h"

enum vde_DetectorModule::Command : int32 {
  NONE,
  SET_RANGE,
  SET_REGION,
  SET_ROLL,
  SET_ROLL_RANGE,
  SET_PAN_RANGE,
  SET_TILT_RANGE,
  SET_SENSITIVITY,
  SET_MAX_OBJECTS,
};

void vde_DetectorModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(102, staticClassId());
  fieldsA("detector =                 ", detectorE);
  fieldsA.optional("shared data =              ", sharedDataE, 102);
  fieldsA.optional("scan region =              ", scanRegionE);
  fieldsA("pass color image =         ", passColorImageE);
  fieldsA("allow roll change =        ", allowRollChangeE);
  fieldsA("allow pan change =         ", allowPanChangeE);
  fieldsA("allow tilt change =        ", allowTiltChangeE);
  fieldsA("allow sensitivity change = ", allowSensitivityChangeE);
  fieldsA("allow max objects change = ", allowMaxObjectsChangeE, 101);
  if (fieldsA.reading()) sharesDataE.reset();
}

void vde_DetectorModule::init() const {
  if (detectorE) detectorE->init();
}

void vde_DetectorModule::freeWorkMemory() {
  if (detectorE) detectorE->freeWorkMemory();
}

vde_Detector& vde_DetectorModule::detector(const char* signatureA) const {
  if (!detectorE) throw ert_Error("%s:\ndetector is missing", signatureA);
  vde_Detector* const detector = dynamic_cast<vde_Detector*>(detectorE.ptr());
  if (!detector) {
    throw ert_Error("%s:\nincorrect detector attached (%s); must be vde_Detector", signatureA,
                    detectorE->classId().name());
  }
  if (sharedDataE && !*sharesDataE) {
    detector->setSharedData(*sharedDataE);
    sharesDataE = true;
  }
  return *detector;
}

vde_DetectorModule::Command vde_DetectorModule::command(const ebs_String& commandA) const {
  const struct {
    const char* name;
    Command command;
    bool allowed;
  } commands[] = {
      {"set range", SET_RANGE, true},
      {"set scale range", SET_RANGE, true},
      {"set region", SET_REGION, true},
      {"set roll", SET_ROLL, allowRollChangeE},
      {"set roll range", SET_ROLL_RANGE, allowRollChangeE},
      {"set pan range", SET_PAN_RANGE, allowPanChangeE},
      {"set tilt range", SET_TILT_RANGE, allowTiltChangeE},
      {"set sensitivity", SET_SENSITIVITY, allowSensitivityChangeE},
      {"set max objects", SET_MAX_OBJECTS, allowMaxObjectsChangeE},
  };
  for (const auto& [name, command, allowed] : commands) {
    if (commandA == name) return allowed ? command : NONE;
  }
  return NONE;
}

bool vde_DetectorModule::canExecute(const ebs_String& commandA) const { return command(commandA) != NONE; }

const void* vde_DetectorModule::execute(const ebs_String& commandA, const void* argPtrA) {
  constexpr char kSignature[] =
      "const void* vde_DetectorModule::execute( const ebs_String& commandA, const void* argPtrA )";
  const Command command = this->command(commandA);
  const float* const value = static_cast<const float*>(argPtrA);
  // The second of two limits, which may not lie below the first.
  const auto upper = [value] { return std::max(value[0], value[1]); };
  switch (command) {
    case NONE:
      return epi_Module::execute(commandA, argPtrA);
    case SET_REGION: {
      const int32* const corner = static_cast<const int32*>(argPtrA);
      if (corner[0] > corner[2] || corner[1] > corner[3]) {
        throw ert_Error("%s:\nInvalid scan region: xMin = %i, yMin = %i, xMax = %i, yMax = %i", kSignature, corner[0],
                        corner[1], corner[2], corner[3]);
      }
      scanRegionE.set(corner[0], corner[1], corner[2], corner[3]);
      break;
    }
    case SET_RANGE:
      detector(kSignature).setRange(value[0], upper());
      break;
    case SET_ROLL:
      detector(kSignature).changeRollRange(-value[0], std::abs(value[0]) + value[0]);
      break;
    case SET_ROLL_RANGE:
      detector(kSignature).changeRollRange(value[0], upper() - value[0]);
      break;
    case SET_PAN_RANGE:
      detector(kSignature).changePanRange(value[0], upper() - value[0]);
      break;
    case SET_TILT_RANGE:
      detector(kSignature).changeTiltRange(value[0], upper() - value[0]);
      break;
    case SET_SENSITIVITY:
      detector(kSignature).changeSensitivity(value[0]);
      break;
    case SET_MAX_OBJECTS:
      detector(kSignature).changeMaxObjects(value[0]);
      break;
  }
  return nullptr;
}

void vde_DetectorModule::inProcess() const {
  const vde_Detector& detector = this->detector("void vde_DetectorModule::inProcess() const");
  Results& results = *resultsE;
  results.entries.share(dcr().entries());
  epi_CommonDCR::removeResults(results.entries);
  results.image = epi_mainImage(results.entries, passColorImageE);
  detector.process(*results.image, scanRegionE, results.infos);
  results.order = results.infos.sortIndex(ebs_DESCEND);
  if (results.order.size() > 1 && results.infos[results.order[0]].actE < 0) results.order.size(1);
}

void vde_DetectorModule::outProcess() const {
  constexpr char kSignature[] = "void vde_DetectorModule::outProcess() const";
  Results& results = *resultsE;
  epi_CommonDCR& carrier = dcr();
  if (results.next >= results.order.size()) {
    carrier.setApproved(false);
    return;
  }
  const vde_Detector& detector = this->detector(kSignature);
  const vde_DetInfo& info = results.infos[results.order[results.next]];
  ebs_ObjectRef graph(detector.graphClassId());
  float confidence = 0;
  if (!detector.graph(info, *results.image, graph.object<egp_SpatialGraph>(), &confidence)) {
    throw ert_Error("%s:\ndetector could not create graph", kSignature);
  }
  carrier.beginResult(results.entries);
  carrier.setConfidence((confidence + 1) * 0.5f);
  carrier.setApproved(info.actE > 0);
  carrier.set(epi_TOOLKIT_BOUNDING_BOX, info.box(detector.width(), detector.height()));
  carrier.set(epi_POSE_INFO, ebs_FloatArr{info.tiltE, info.panE, info.rollE});
  carrier.set(epi_MAIN_SPATIAL_GRAPH, *graph);
  carrier.set(epi_TOOLKIT_GRAPH, *graph);
  ++results.next;
}
