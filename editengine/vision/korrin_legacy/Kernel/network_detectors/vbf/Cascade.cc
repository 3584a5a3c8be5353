#include "network_detectors/vbf/Cascade.h"

float vbf_StagedFeature::activity(const uint32* patchA, int32 stagesA) const {
  const int32 stages = std::min(stagesA, featureArrE.size());
  if (stages <= 0) return 1;
  float sum = -stages;
  for (int32 i = 0; i < stages; ++i) {
    const float margin = featureArrE[i].activity(patchA) - thrArrE[i];
    sum += wgtArrE.size() > 0 ? margin * wgtArrE[i] : margin;
    if (margin < 0) return sum * 0.5f / stages;
  }
  return (sum + stages) * 0.5f / stages;
}

void vbf_StagedFeature::checkIntegrity() const {
  const int32 stages = featureArrE.size();
  if (thrArrE.size() < stages || (wgtArrE.size() > 0 && wgtArrE.size() < stages)) {
    throw ert_Error("void %s::checkIntegrity() const:\nthresholds or weights are missing", classId().name());
  }
  for (int32 i = 0; i < stages; ++i) {
    if (featureArrE[i].patchWidth() <= patchWidth()) continue;
    throw ert_Error("void %s::checkIntegrity() const:\nstage %i is wider than the first", classId().name(), i);
  }
}

void vbf_Cascade::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("feature arr = ", featureArrE);
  fieldsA("thr arr =     ", thrArrE);
  fieldsA("info = ", infoE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_Sequence::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("feature arr = ", featureArrE);
  fieldsA("thr arr =     ", thrArrE);
  fieldsA("wgt arr =     ", wgtArrE, 101);
  fieldsA("info list = ", infoListE);
  if (fieldsA.reading()) checkIntegrity();
}
