#include "recognition/vfr/FaceFinder.h"

void vfr_FaceFinder::init() const {
  if (detectorE) detectorE->init();
}

void vfr_FaceFinder::freeWorkMemory() {
  dropResults();
  if (detectorE) detectorE->freeWorkMemory();
}

bool vfr_FaceFinder::canExecute(const ebs_String& commandA) const {
  return commandA == "set roll" || commandA == "set roll step range";
}

const void* vfr_FaceFinder::execute(const ebs_String& commandA, const void* argPtrA) {
  const ebs_String signature = ebs_String::fromFormat(
      "const void* %s::execute( const ebs_String& commandA, const void* argPtrA )", classId().name());
  const float* const values = static_cast<const float*>(argPtrA);
  if (commandA == "set roll") {
    rollSearchE.setRange(values[0], signature.c_str());
  } else if (commandA == "set roll step range") {
    rollSearchE.setRange(values[0], values[1], signature.c_str());
  } else if (!run(commandA, argPtrA, signature.c_str())) {
    return epi_Module::execute(commandA, argPtrA);
  }
  return nullptr;
}

void vfr_FaceFinder::put(const vde_DetInfo& infoA, const ets_FloatRect& boxA, const egp_SpatialGraph& graphA) const {
  resultsE->put(infoA.actE > 0, infoA.actE, boxA, graphA, dcr());
  dcr().set(epi_POSE_INFO, ebs_FloatArr{infoA.tiltE, infoA.panE, infoA.rollE, 1});
}
