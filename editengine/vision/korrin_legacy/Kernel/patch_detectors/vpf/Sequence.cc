#include "patch_detectors/vpf/Sequence.h"

#include <cmath>

void vpf_Sequence::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("feature arr =  ", featureArrE);
  fieldsA("acc thr arr =  ", accThrArrE);
  fieldsA("rej thr arr =  ", rejThrArrE);
  sizeFields(fieldsA);
  fieldsA("normalized output = ", normalizedOutputE);
  if (fieldsA.writing()) return;
  for (int32 i = 0; i < featureArrE.size(); ++i) {
    if (featureArrE[i].patchWidth() > patchWidthE || featureArrE[i].patchHeight() > patchHeightE) {
      fieldsA.error("feature %i has a larger patch", i);
    }
  }
}

float vpf_Sequence::activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const {
  float sum = 0;
  // How far the sum lies beyond the threshold that decided, between 0 and 1.
  const auto excess = [](float distanceA) { return static_cast<float>(1 - std::exp(-double(distanceA))); };
  for (int32 i = 0; i < featureArrE.size(); ++i) {
    sum += featureArrE[i].activity(patchA, imageWidthA, avgA, invDevA);
    if (i < rejThrArrE.size() && sum < rejThrArrE[i]) {
      return normalizedOutputE ? -0.5f - excess(rejThrArrE[i] - sum) : sum;
    }
    if (i < accThrArrE.size() && sum >= accThrArrE[i]) {
      return normalizedOutputE ? excess(sum - accThrArrE[i]) + 0.5f : sum;
    }
  }
  return normalizedOutputE ? static_cast<float>(0.5 * std::tanh(0.5 * sum)) : sum;
}
