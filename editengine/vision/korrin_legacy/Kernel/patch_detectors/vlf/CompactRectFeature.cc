#include "patch_detectors/vlf/CompactRectFeature.h"

int32 vlf_rectNorm(float varianceA) {
  // A flat window has no standard deviation. No other window of at most 255 x 255 pixels has less variance than this.
  constexpr float kLeastVariance = 1.0f / 65536;
  return ebs_round(static_cast<float>(16384 / std::sqrt(double(std::max(varianceA, kLeastVariance)))));
}

void vlf_RectPattern::move(vlf_Move moveA) {
  const vlf_MovedShape moved = vlf_moveShape(typeE, moveA);
  typeE = moved.shape;
  if (!moved.isNegated) return;
  // Looks up the same answer for the negated sum.
  std::reverse(std::begin(actArrE), std::end(actArrE));
  argOffsetE = static_cast<int32>(0x0FFFFFFFu - static_cast<uint32>(argOffsetE));
}

void vlf_RectPattern::answerFields(ebs_Fields& fieldsA) {
  fieldsA.text("\narg offset = ").value(argOffsetE).text(" arg weight = ").value(argWeightE).text("\n");
  vlf_atomArray(fieldsA, "act arr = ", actArrE);
  fieldsA.text("act shift = ").value(actShiftE);
}

void vlf_CompactRectData::check() const {
  if (typeE >= vlf_CELL_SHAPES) {
    throw ert_Error("%s:\ninvalid type",
                    "bool vlf_CompactRectData::inside( int32 patchWidthA, int32 patchHeightA ) const");
  }
}

void vlf_CompactRectData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  fieldsA.text(" type = ").value(typeE);
  answerFields(fieldsA);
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
  lastFields(fieldsA, "fpr arr = ", "specs =   ");
  if (fieldsA.reading()) checkIntegrity();
}
