#include "recognition/vfr/RollSearch.h"

#include <cmath>
#include <numbers>

#include "foundation/ebs/Limits.h"
#include "recognition/vfr/Face.h"

void vfr_RollSearch::fields(ebs_Fields& fieldsA, int32 sinceA) {
  fieldsA("slant start angle deg = ", slantStartAngleDegE, sinceA);
  fieldsA("slant step angle deg =  ", slantStepAngleDegE, sinceA);
  fieldsA("slant steps =           ", slantStepsE, sinceA);
  if (fieldsA.reading() && slantStepsE > ebs_MAX_STEPS) fieldsA.error("slant steps = %i", slantStepsE);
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
    check(2 * steps < ebs_MAX_STEPS, "too many roll steps");
    stepsToSide = ebs_round(steps);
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

bool vfr_RollSearch::delegate(vde_Detector& detectorA) const {
  if (slantStepsE <= 0) {
    detectorA.changeRollRange(0, 0);
    return true;
  }
  const float extent = (slantStepsE - 1) * slantStepAngleDegE;
  return detectorA.changeRollRange(slantStartAngleDegE + std::min(extent, 0.0f), std::abs(extent));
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
      // A turned image has corners that show nothing of the given one.
      if (!imageA.rect().inside(ebs_toInt32(std::floor(inImage.x)), ebs_toInt32(std::floor(inImage.y)))) info.actE = -1;
    }
    infoArrA.append(infos);
  }
  return infoArrA.suppressOverlaps(0.25, width, height);
}
