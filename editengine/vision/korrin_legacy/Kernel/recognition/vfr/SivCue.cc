#include "recognition/vfr/SivCue.h"

#include "mathematics/ets/CompactVec.h"

namespace {

constexpr char kSim[] = "float vfr_SivCue::sim( const evc_Cue& cueA ) const";

float partSim(const ebs_Object& aA, const ebs_Object& bA) {
  if (const auto* const cue = dynamic_cast<const evc_Cue*>(&aA)) {
    if (const auto* const other = dynamic_cast<const evc_Cue*>(&bA)) return cue->sim(*other);
  }
  const auto *const vec = dynamic_cast<const ets_FloatVec*>(&aA), *const vec2 = dynamic_cast<const ets_FloatVec*>(&bA);
  if (vec && vec2 && vec->size() == vec2->size()) return ebs_dotProduct(vec->data(), vec2->data(), vec->size());
  const auto *const compact = dynamic_cast<const ets_CompactVec*>(&aA), *const compact2 =
                                                                            dynamic_cast<const ets_CompactVec*>(&bA);
  if (compact && compact2 && compact->size() == compact2->size()) return *compact * *compact2;
  throw ert_Error("%s:\na part of class %s does not compare with %s", kSim, aA.classId().name(), bA.classId().name());
}

}  // namespace

void vfr_SivCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("id =      ", idE);
  fieldsA("vec arr = ", vecArrE);
  fieldsA("thr arr = ", thrArrE);
  fieldsA("wgt arr = ", wgtArrE);
  fieldsA("fermi center = ", fermiCenterE);
  fieldsA("fermi factor = ", fermiFactorE);
  fieldsA("status arr = ", statusArrE);
}

ebs_FloatArr vfr_SivCue::simArr(const evc_Cue& cueA) const {
  const auto* const cue = dynamic_cast<const vfr_SivCue*>(&cueA);
  if (!cue) throw ert_Error("%s:\nincorrect cueA (%s); must be %s", kSim, cueA.classId().name(), classId().name());
  if (cue->idE != idE) throw ert_Error("%s:\ncue id mismatch", kSim);
  ebs_FloatArr sims(std::min(vecArrE.size(), cue->vecArrE.size()));
  for (int32 i = 0; i < sims.size(); ++i) sims[i] = partSim(vecArrE.object(i), cue->vecArrE.object(i));
  return sims;
}

float vfr_SivCue::similarity(const evc_Cue& cueA) const {
  const ebs_FloatArr sims = simArr(cueA);
  if (sims.size() == 0) return 0;
  if (wgtArrE.size() < sims.size()) throw ert_Error("%s:\n%i weights are too few", kSim, wgtArrE.size());
  float sum = 0;
  for (int32 i = 0; i < sims.size(); ++i) sum += wgtArrE[i] * sims[i];
  return ebs_fastFermi((sum - fermiCenterE) * fermiFactorE);
}
