#include "recognition/vfr/VbfFaceFinder.h"

#include "network_detectors/vbf/Detector.h"

void vfr_VbfFaceFinder::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("detector =  ", detectorE);
  rollSearchE.fields(fieldsA, 101);
}

vbf_Detector& vfr_VbfFaceFinder::detector(const char* signatureA) const {
  return vfr_FaceFinder::detector<vbf_Detector>(
      signatureA, "inherit vbf_Detector\nYou might want to use vfr_VdeFaceFinder instead of this class\n");
}

bool vfr_VbfFaceFinder::canExecute(const ebs_String& commandA) const {
  return commandA == "set range" || vfr_FaceFinder::canExecute(commandA);
}

bool vfr_VbfFaceFinder::run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) {
  if (commandA != "set range") return false;
  const float* const values = static_cast<const float*>(argPtrA);
  detector(signatureA).setRange(values[0], std::max(values[0], values[1]));
  return true;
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
