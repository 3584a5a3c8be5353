#include "patch_detectors/vlf/CompactRectFeature.h"

#include <cmath>

namespace {

// A flat window has no standard deviation. No other window of at most 255 x 255 pixels has less variance than this.
constexpr float kLeastVariance = 1.0f / 65536;

int32 normFactor(float varianceA) {
  return ebs_toInt32(std::rint(static_cast<float>(16384 / std::sqrt(double(std::max(varianceA, kLeastVariance))))));
}

// An activity with 16 fractional bits is added as a whole stage, so that its atoms are summed in integers.
auto stageAdder(const vlf_Patch& patchA, int32 normA) {
  return [&patchA, normA](float activityA, std::span<const vlf_CompactRectData> stageA) {
    uint32 sum = 0;
    for (const vlf_CompactRectData& atom : stageA) sum += static_cast<uint32>(atom.activity(patchA, normA));
    return static_cast<float>(activityA + static_cast<int32>(sum) / 65536.0);
  };
}

}  // namespace

void vlf_CompactRectData::move(vlf_Move moveA) {
  const vlf_MovedShape moved = vlf_moveShape(typeE, moveA);
  typeE = moved.shape;
  if (!moved.isNegated) return;
  // Looks up the same answer for the negated sum.
  std::reverse(std::begin(actArrE), std::end(actArrE));
  argOffsetE = static_cast<int32>(0x0FFFFFFFu - static_cast<uint32>(argOffsetE));
}

void vlf_CompactRectData::check() const {
  if (typeE >= vlf_CELL_SHAPES) {
    throw ert_Error("%s:\ninvalid type",
                    "bool vlf_CompactRectData::inside( int32 patchWidthA, int32 patchHeightA ) const");
  }
}

void vlf_CompactRectData::fields(ebs_Fields& fieldsA) {
  fieldsA.text("x = ").value(xE).text(" y = ").value(yE).text(" w = ").value(wE).text(" h = ").value(hE);
  fieldsA.text(" type = ").value(typeE);
  fieldsA.text("\narg offset = ").value(argOffsetE).text(" arg weight = ").value(argWeightE).text("\n");
  vlf_atomArray(fieldsA, "act arr = ", actArrE);
  fieldsA.text("act shift = ").value(actShiftE);
}

void vlf_CompactRectFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("patch width =     ", patchWidthE);
  fieldsA("patch height =    ", patchHeightE);
  fieldsA("inv area =        ", invAreaE);
  fieldsA("ground variance = ", groundVarianceE, 101);
  fieldsA("min variance =    ", minVarianceE);
  fieldsA("stage size arr =  ", stageSizeArrE);
  fieldsA("rej thr arr =     ", rejThrArrE);
  lastFields(fieldsA);
  if (fieldsA.reading()) checkIntegrity();
}

float vlf_CompactRectFeature::activity(const vlf_Patch& patchA) const {
  const float variance = std::max(patchA.variance(invAreaE, groundVarianceE), minVarianceE);
  return sumStages(stageAdder(patchA, normFactor(variance)));
}

int32 vlf_CompactRectFeature::run(const vlf_Patch& patchA, int32 normA, vlf_Opinion& opinionA) const {
  return runStages(opinionA, stageAdder(patchA, normA));
}

int32 vlf_CompactRectFeature::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  const float variance = patchA.variance(invAreaE, groundVarianceE);
  if (variance < minVarianceE) return opinionA.statusE = vlf_Opinion::REJECTED;
  return run(patchA, normFactor(variance), opinionA);
}

int32 vlf_CompactRectFeature::evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const {
  return run(patchA, ebs_toInt32(std::rint(invSigmaA * 16384)), opinionA);
}

int32 vlf_CompactRectFeature::accept(const vlf_Patch& patchA, float invSigmaA) const {
  vlf_Opinion opinion;
  return evaluate(patchA, invSigmaA, opinion);
}
