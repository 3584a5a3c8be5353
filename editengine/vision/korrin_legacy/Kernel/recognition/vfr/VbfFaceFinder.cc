#include "recognition/vfr/VbfFaceFinder.h"

void vfr_VbfFaceFinder::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("detector =  ", detectorE);
  rollSearchE.fields(fieldsA);
}

void vfr_VbfFaceFinder::init() const {
  if (detectorE) detectorE->init();
}

void vfr_VbfFaceFinder::freeWorkMemory() {
  if (detectorE) detectorE->freeWorkMemory();
}

vbf_Detector& vfr_VbfFaceFinder::detector(const char* signatureA) const {
  if (!detectorE) throw ert_Error("%s:\ndetector is missing", signatureA);
  if (auto* const detector = dynamic_cast<vbf_Detector*>(detectorE.ptr())) return *detector;
  throw ert_Error(
      "%s:\nincorrect detector attached (%s); must inherit vbf_Detector\n"
      "You might want to use vfr_VdeFaceFinder instead of this class\n",
      signatureA, detectorE->classId().name());
}

bool vfr_VbfFaceFinder::canExecute(const ebs_String& commandA) const {
  return commandA == "set range" || commandA == "set roll" || commandA == "set roll step range";
}

const void* vfr_VbfFaceFinder::execute(const ebs_String& commandA, const void* argPtrA) {
  constexpr char kSignature[] =
      "const void* vfr_VbfFaceFinder::execute( const ebs_String& commandA, const void* argPtrA )";
  const float* const values = static_cast<const float*>(argPtrA);
  if (commandA == "set range") {
    detector(kSignature).setRange(values[0], std::max(values[0], values[1]));
  } else if (commandA == "set roll") {
    rollSearchE.setRange(values[0], kSignature);
  } else if (commandA == "set roll step range") {
    rollSearchE.setRange(values[0], values[1], kSignature);
  } else {
    return epi_Module::execute(commandA, argPtrA);
  }
  return nullptr;
}

void vfr_VbfFaceFinder::inProcess() const {
  const vbf_Detector& detector = this->detector("void vfr_VbfFaceFinder::inProcess() const");
  vde_DetInfoArr infos;
  rollSearchE.process(detector, resultsE->begin(dcr(), false), infos);
  resultsE->set(infos);
}

void vfr_VbfFaceFinder::outProcess() const {
  constexpr char kSignature[] = "void vfr_VbfFaceFinder::outProcess() const";
  if (const vde_DetInfo* const info = resultsE->next(dcr())) {
    resultsE->put(*info, detector(kSignature), dcr(), kSignature);
  }
}
