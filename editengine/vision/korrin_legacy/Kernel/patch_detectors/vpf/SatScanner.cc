#include "patch_detectors/vpf/SatScanner.h"

#include <cfloat>
#include <cmath>

#include "foundation/ebs/Limits.h"
#include "patch_detectors/vpf/RollEstimator.h"

void vpf_SatScanner::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =   ", patchWidthE);
  fieldsA("patch height =  ", patchHeightE);
  fieldsA("min scale =     ", minScaleE);
  fieldsA("max scale =     ", maxScaleE);
  fieldsA("scale step =    ", scaleStepE);
  fieldsA("border width =  ", borderWidthE);
  fieldsA("border height = ", borderHeightE);
}

void vpf_SatScanner::check() const {
  constexpr char kSignature[] =
      "void vpf_SatScanner::assign( const eim_ByteImage& imageA, const ets_IntRect& regionA ) const";
  if (!(minScaleE >= 1 && std::isfinite(minScaleE))) {
    throw ert_Error("%s:\nminScaleE == %f < 1.0 is not allowed", kSignature, minScaleE);
  }
  if (borderHeightE >= 32) {
    throw ert_Error("%s:\n borderHeightE >= 32", "void vpf_SatScanner::createWorkImage() const");
  }
  const auto require = [&](bool conditionA, const char* fieldA, double valueA) {
    if (!conditionA) throw ert_Error("%s:\ninvalid value of %s (%g)", kSignature, fieldA, valueA);
  };
  require(patchWidthE > 0 && patchWidthE <= INT16_MAX, "patch width", patchWidthE);
  require(patchHeightE > 0 && patchHeightE <= INT16_MAX, "patch height", patchHeightE);
  require(scaleStepE >= ebs_MIN_SCALE_STEP, "scale step", scaleStepE);
  require(borderWidthE >= 0 && borderWidthE <= INT16_MAX, "border width", borderWidthE);
  require(borderHeightE >= 0, "border height", borderHeightE);
}

void vpf_SatScanner::assign(const eim_ByteImage& imageA, const ets_IntRect& regionA) {
  check();
  const ets_IntRect region = regionA.isEmpty() ? imageA.rect() : regionA;
  workE->pyramid = vlf_Pyramid(imageA, region);
  workE->maxScale = std::min(region.width() / (patchWidthE + 1.0f), region.height() / (patchHeightE + 1.0f));
  if (maxScaleE >= 0) workE->maxScale = std::min(workE->maxScale, maxScaleE);
  show(minScaleE);
}

void vpf_SatScanner::show(float scaleA) {
  workE->scale = scaleA;
  workE->pyramid.reduce(scaleA, workE->picture.pixelsE, {borderWidthE, borderHeightE});
  workE->picture.prepare({patchWidthE, patchHeightE});
  reset();
}

bool vpf_SatScanner::nextScale() {
  const float scale = workE->scale * scaleStepE;
  if (!(scale < workE->maxScale)) return false;
  show(scale);
  return true;
}

bool vpf_SatScanner::goToScale(float scaleA) {
  if (scaleA == workE->scale) return true;
  if (!(scaleA > workE->scale)) {
    throw ert_Error("%s:\nscaleA < scaleE: This function can only handle increasing scales",
                    "void goToScale( float scaleA ) const");
  }
  if (scaleA > workE->maxScale) return false;
  show(scaleA);
  return true;
}

int32 vpf_SatScanner::positions() const {
  const int64 columns = std::max(0, pictureWidth() - patchWidthE), rows = std::max(0, pictureHeight() - patchHeightE);
  return static_cast<int32>(std::min<int64>(columns * rows, INT32_MAX));
}

bool vpf_SatScanner::next(int32 stepA) {
  int32 x = window().xE + stepA, y = window().yE;
  if (x >= pictureWidth() - patchWidthE) {
    x = 0;
    y += stepA;
  }
  if (y >= pictureHeight() - patchHeightE) return false;
  place(x, y);
  return true;
}

bool vpf_SatScanner::goTo(int32 xA, int32 yA) {
  if (xA < 0 || xA > pictureWidth() - patchWidthE || yA < 0 || yA >= pictureHeight() - patchHeightE) return false;
  place(xA, yA);
  return true;
}

bool vpf_SatScanner::goTo(const ets_Float3DVec& ulsA) {
  if (!goToScale(ulsA.z)) return false;
  const ets_Int2DVec at = position(ulsA.xy());
  return goTo(at.x, at.y);
}

ets_Int2DVec vpf_SatScanner::position(const ets_Float2DVec& xyA) const {
  const auto reduced = [this](float valueA) -> double { return std::rint(valueA / workE->scale); };
  return {ebs_toInt32(borderWidthE + reduced(xyA.x)), ebs_toInt32(borderHeightE + reduced(xyA.y))};
}

ets_Float3DVec vpf_SatScanner::uls() const {
  const float scale = workE->scale;
  return {(window().xE - borderWidthE) * scale, (window().yE - borderHeightE) * scale, scale};
}

float vpf_SatScanner::angDeg(const vpf_RollEstimator& estimatorA, int32 xA, int32 yA, float rollMidDegA,
                             float rollRangeDegA) {
  if (xA < 0 || xA > pictureWidth() - patchWidthE || yA < 0 || yA > pictureHeight() - patchHeightE) {
    throw ert_Error("%s:\nxA (%i) or yA (%i) out of range",
                    "float vpf_SatScanner::angDeg( const vpf_RollEstimator& estimatorA, int32 xA, int32 yA, float "
                    "rollMidDegA, float rollRangeDegA )",
                    xA, yA);
  }
  place(xA, yA);
  float score = -FLT_MAX;
  const float angle = estimatorA.estimate(window().sumPtrE, window().intWidthE, vpf_inverseDeviation(window(), 0),
                                          rollMidDegA, rollRangeDegA, &score);
  return score > -FLT_MAX ? angle : rollMidDegA;
}
