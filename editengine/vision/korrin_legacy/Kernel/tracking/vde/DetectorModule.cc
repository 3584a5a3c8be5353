#include "tracking/vde/DetectorModule.h"

#include "foundation/ebs/Fields.h"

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

vde_Command<vde_Detector>::Run vde_DetectorModule::command(const ebs_String& commandA) const {
  using Command = vde_Command<vde_Detector>;
  const Command commands[] = {
      {"set range", Command::limits<&vde_Detector::setRange>, true},
      {"set scale range", Command::limits<&vde_Detector::setRange>, true},
      {"set roll", Command::bothSides<&vde_Detector::changeRollRange>, allowRollChangeE},
      {"set roll range", Command::angles<&vde_Detector::changeRollRange>, allowRollChangeE},
      {"set pan range", Command::angles<&vde_Detector::changePanRange>, allowPanChangeE},
      {"set tilt range", Command::angles<&vde_Detector::changeTiltRange>, allowTiltChangeE},
      {"set sensitivity", Command::value<&vde_Detector::changeSensitivity>, allowSensitivityChangeE},
      {"set max objects", Command::value<&vde_Detector::changeMaxObjects>, allowMaxObjectsChangeE},
  };
  return Command::find(commandA, commands);
}

bool vde_DetectorModule::canExecute(const ebs_String& commandA) const {
  return commandA == "set region" || command(commandA);
}

const void* vde_DetectorModule::execute(const ebs_String& commandA, const void* argPtrA) {
  constexpr char kSignature[] =
      "const void* vde_DetectorModule::execute( const ebs_String& commandA, const void* argPtrA )";
  if (commandA == "set region") {
    scanRegionE = vde_commandRegion(argPtrA, kSignature);
  } else if (const auto run = command(commandA)) {
    run(detector(kSignature), static_cast<const float*>(argPtrA));
  } else {
    return epi_Module::execute(commandA, argPtrA);
  }
  return nullptr;
}

void vde_DetectorModule::inProcess() const {
  const vde_Detector& detector = this->detector("void vde_DetectorModule::inProcess() const");
  vde_DetInfoArr infos;
  detector.process(resultsE->begin(dcr(), passColorImageE), scanRegionE, infos);
  resultsE->set(infos);
}

void vde_DetectorModule::outProcess() const {
  constexpr char kSignature[] = "void vde_DetectorModule::outProcess() const";
  if (const vde_DetInfo* const info = resultsE->next(dcr())) {
    resultsE->put(*info, detector(kSignature), dcr(), kSignature);
    dcr().set(epi_POSE_INFO, ebs_FloatArr{info->tiltE, info->panE, info->rollE});
  }
}
