#include "recognition/vfh/ClassifierCascade.h"

void vfh_ClassifierCascade::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("cl arr = ", clArrE);
  fieldsA("ut arr = ", utArrE);
  fieldsA("lt arr = ", ltArrE);
}

float vfh_ClassifierCascade::map(const ets_FloatVec& vecA) const {
  const int32 stages = clArrE.size();
  if (std::min(utArrE.size(), ltArrE.size()) < stages) throw ert_Error("vfh_ClassifierCascade: thresholds are missing");
  float sum = 0;
  for (int32 i = 0; i < stages; ++i) {
    float score = 0;
    if (const auto* const line = dynamic_cast<const ets_FloatVec*>(clArrE[i].ptr())) {
      if (line->size() > vecA.size()) throw ert_Error("vfh_ClassifierCascade: the vector is too short");
      score = ebs_dotProduct(line->data(), vecA.data(), line->size());
    } else {
      score = clArrE[i].object<ets_ScalarMap>().map(vecA);
    }
    const float low = ltArrE[i], high = utArrE[i];
    if (score < low) return -0.5f + (score - low) * 0.25f;
    if (score > high) return 0.5f + (score - high) * 0.25f;
    sum += high > low ? (score - low) / (high - low) : 0;
  }
  return stages > 0 ? sum / stages - 0.5f : 0;
}
