#include "cues/est/SVM.h"

void est_SVM::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("vec arr =    ", vecArrE);
  fieldsA("cff arr =    ", cffArrE);
  fieldsA("thr =        ", thrE);
  fieldsA("kernel ref = ", kernelRefE);
  if (fieldsA.writing()) return;
  if (cffArrE.size() != vecArrE.size()) {
    fieldsA.error("%i support vectors have %i coefficients", vecArrE.size(), cffArrE.size());
  }
  for (const ets_FloatVec& vec : vecArrE) {
    if (vec.size() != vecArrE[0].size()) {
      fieldsA.error("support vectors have %i and %i elements", vecArrE[0].size(), vec.size());
    }
  }
}

float est_SVM::map(const ets_FloatVec& vecA) const {
  if (vecArrE.size() > 0 && vecA.size() != vecArrE[0].size()) {
    throw ert_RangeError("est_SVM: a vector of %i elements for support vectors of %i", vecA.size(), vecArrE[0].size());
  }
  const est_IdentityKernel identity;
  const ets_ScalarRelation& kernel = kernelRefE ? *kernelRefE : identity;
  float score = 0;
  for (int32 i = 0; i < vecArrE.size(); ++i) score += cffArrE[i] * kernel.relation(vecA, vecArrE[i]);
  return score - thrE;
}
