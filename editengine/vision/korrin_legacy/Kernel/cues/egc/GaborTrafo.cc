#include "cues/egc/GaborTrafo.h"

void egc_GaborTrafo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA("gabor param = ", gaborParamE);
}

bool egc_GaborTrafo::isEquivalent(const evc_Trafo& trafoA) const {
  return trafoA.classId() == classId() && static_cast<const egc_GaborTrafo&>(trafoA).gaborParamE == gaborParamE;
}

void egc_FrqGaborTrafo::fields(ebs_Fields& fieldsA) {
  egc_GaborTrafo::fields(fieldsA);
  if (fieldsA.reading()) frqTrafoE.reset();
}

void egc_FrqGaborTrafo::setGaborParam(const egc_GaborParam& gaborParamA) {
  egc_GaborTrafo::setGaborParam(gaborParamA);
  frqTrafoE.reset();
}

bool egc_FrqGaborTrafo::isEquivalent(const evc_Trafo& trafoA) const {
  if (!egc_GaborTrafo::isEquivalent(trafoA)) return false;
  const int32 width = frqTrafoE->imageWidth();
  const int32 otherWidth = static_cast<const egc_FrqGaborTrafo&>(trafoA).frqTrafoE->imageWidth();
  return width == 0 || otherWidth == 0 || width == otherWidth;
}
