#include "recognition/vfr/RollSearch.h"

#include <numbers>

namespace {

constexpr int32 kMaxSteps = 3600;

}  // namespace

ets_Float2DAlt vfr_rotateImage(const eim_Image& imageA, eim_ByteImage& resultA, float angleA) {
  const float width = imageA.width(), height = imageA.height();
  ets_Float2DAlt toResult;
  toResult.rotation(angleA, ets_Float2DVec(imageA.width() / 2, imageA.height() / 2));
  ets_Float2DVec min = toResult.map({0, 0}), max = min;
  for (const ets_Float2DVec& corner :
       {ets_Float2DVec(width, 0), ets_Float2DVec(0, height), ets_Float2DVec(width, height)}) {
    const ets_Float2DVec image = toResult.map(corner);
    min = {std::min(min.x, image.x), std::min(min.y, image.y)};
    max = {std::max(max.x, image.x), std::max(max.y, image.y)};
  }
  toResult.vecE -= min;
  const ets_Float2DVec size = max - min;
  resultA.warp(imageA, toResult, ebs_toInt32(std::nearbyint(size.x)), ebs_toInt32(std::nearbyint(size.y)));
  return toResult;
}

void vfr_RollSearch::fields(ebs_Fields& fieldsA) {
  fieldsA("slant start angle deg = ", slantStartAngleDegE, 101);
  fieldsA("slant step angle deg =  ", slantStepAngleDegE, 101);
  fieldsA("slant steps =           ", slantStepsE, 101);
  if (fieldsA.reading() && slantStepsE > kMaxSteps) fieldsA.error("slant steps = %i", slantStepsE);
}

void vfr_RollSearch::setRange(float angleA, const char* signatureA) {
  const auto check = [&](bool conditionA, const char* reasonA) {
    if (!conditionA) throw ert_Error("%s:\n%s", signatureA, reasonA);
  };
  check(angleA >= 0, "roll angle must be positive or zero");
  int32 stepsToSide = 0;
  if (angleA > 0) {
    check(slantStepAngleDegE != 0, "module is not configured for roll adjustment (slantStepAngleDegE == 0)");
    const double steps = std::min(angleA, 180.0f) / std::abs(slantStepAngleDegE);
    check(2 * steps < kMaxSteps, "too many roll steps");
    stepsToSide = ebs_toInt32(std::nearbyint(steps));
  }
  slantStartAngleDegE = -stepsToSide * slantStepAngleDegE;
  slantStepsE = stepsToSide > 0 ? 2 * stepsToSide + 1 : 0;
}

void vfr_RollSearch::setRange(float stepA, float angleA, const char* signatureA) {
  if (!(stepA > 0)) throw ert_Error("%s:\nroll step must be positive", signatureA);
  vfr_RollSearch changed = *this;
  changed.slantStepAngleDegE = stepA;
  changed.setRange(angleA, signatureA);
  *this = changed;
}

int32 vfr_RollSearch::process(const vde_Detector& detectorA, const eim_Image& imageA, vde_DetInfoArr& infoArrA) const {
  if (slantStepsE <= 0) return detectorA.process(imageA, {}, infoArrA);
  const int32 width = detectorA.width(), height = detectorA.height();
  infoArrA.size(0);
  for (int32 i = 0; i < slantStepsE; ++i) {
    const double degrees = slantStartAngleDegE + double(slantStepAngleDegE) * i;
    const float angle = degrees * std::numbers::pi / 180;
    const bool isTurned = std::abs(angle) >= 0.0001f;
    eim_ByteImage turned;
    ets_Float2DAlt toImage;
    if (isTurned) toImage = vfr_rotateImage(imageA, turned, angle).inverse();
    vde_DetInfoArr infos;
    detectorA.process(isTurned ? turned : imageA, {}, infos);
    for (vde_DetInfo& info : infos) {
      const ets_Float3DVec center = vde_DetInfo::center(info.ulsE, width, height);
      const ets_Float2DVec inImage = toImage.map(center.xy());
      info.ulsE = vde_DetInfo::ulsFromCenter({inImage.x, inImage.y, center.z}, width, height);
      info.rollE = -degrees;
    }
    infoArrA.append(infos);
  }
  return infoArrA.suppressOverlaps(0.25, width, height);
}
