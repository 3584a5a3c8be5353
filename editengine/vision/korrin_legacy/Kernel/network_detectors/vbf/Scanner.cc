/*
 * Takes an image through growing scales and hands out the bits of a patch at each position.
 * assign() sets up the pyramid, the search limit and the largest scale, and enters the first one;
 * nextScale() and goToScale() only move upward from there. Each change of scale has enter() write
 * a new picture, so setBitParam() must run again before positions or patches are asked for.
 */
#include "network_detectors/vbf/Scanner.h"

#include "foundation/ebs/Limits.h"

void vbf_Scanner::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(103, staticClassId());
  settings(fieldsA, 100);
}

// Versions count from firstVersionA. fields() passes 100, so the border belongs to version 101,
// the pre filter to 102 and the smallest size to 103.
void vbf_Scanner::settings(ebs_Fields& fieldsA, int32 firstVersionA) {
  fieldsA("patch width =   ", patchWidthE);
  fieldsA("patch height =  ", patchHeightE);
  fieldsA("min scale =     ", minScaleE);
  fieldsA("max scale =     ", maxScaleE);
  fieldsA("scale step =    ", scaleStepE);
  fieldsA("border width =  ", borderWidthE, firstVersionA + 1);
  fieldsA("border height = ", borderHeightE, firstVersionA + 1);
  fieldsA("pre filter = ", preFilterE, firstVersionA + 2);
  fieldsA("min width =  ", minWidthE, firstVersionA + 3);
  fieldsA("min height = ", minHeightE, firstVersionA + 3);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_Scanner::checkIntegrity() const {
  const auto check = [this](bool conditionA, const char* fieldA, double valueA) {
    if (conditionA) return;
    throw ert_Error("void %s::checkIntegrity() const:\ninvalid value of %s (%g)", classId().name(), fieldA, valueA);
  };
  check(patchWidthE >= 0 && patchWidthE <= ebs_MAX_STEPS, "patch width", patchWidthE);
  check(patchHeightE >= 0 && patchHeightE <= ebs_MAX_STEPS, "patch height", patchHeightE);
  // The checks state what must hold, so NaN fails them too. The max scale has none, as a negative
  // one means no limit.
  check(minScaleE > 0, "min scale", minScaleE);
  check(scaleStepE >= ebs_MIN_SCALE_STEP, "scale step", scaleStepE);
  check(borderWidthE >= 0 && borderWidthE <= INT16_MAX, "border width", borderWidthE);
  check(borderHeightE >= 0, "border height", borderHeightE);
}

void vbf_Scanner::assign(const eim_ByteImage& imageA, const ets_IntRect& regionA) {
  const ets_IntRect region = vlf_scanRegion(imageA, regionA);
  Work& work = *workE;
  work.limit = vlf_SearchLimit(region);
  if (preFilterE) {
    eim_ByteImage section, filtered;
    section.copy(imageA, region);
    vbf_preFilter(section, filtered);
    work.pyramid.emplace(filtered, filtered.rect());
  } else {
    work.pyramid.emplace(imageA, region);
  }
  work.corner = ets_Float2DVec(region.vecMin);
  const float widest = region.width(), highest = region.height();
  // The 1 added leaves the patch room to move at the largest scale: a region 250 pixels wide and a
  // patch of 24 allow 250 / 25 = 10, which a maxScaleE of 6 then lowers to 6.
  work.maxScale =
      std::min(widest / std::max(patchWidthE + 1, minWidthE), highest / std::max(patchHeightE + 1, minHeightE));
  if (maxScaleE >= 0) work.maxScale = std::min(work.maxScale, maxScaleE);
  enter(minScaleE);
}

void vbf_Scanner::enter(float scaleA) {
  workE->scale = scaleA;
  workE->pyramid->reduce(scaleA, workE->bits.newPicture());
}

bool vbf_Scanner::nextScale() {
  const float next = scale() * scaleStepE;
  // Negated so that NaN, or a step that does not raise the scale, ends the scan. From 1 in steps
  // of 1.1 below 6, the last scale is about 5.56, as 6.12 is refused.
  if (!(next > scale() && next < workE->maxScale)) return false;
  enter(next);
  return true;
}

bool vbf_Scanner::goToScale(float scaleA) {
  if (scaleA == scale()) return true;
  if (scaleA < scale()) {
    throw ert_Error("%s:\nscaleA < scaleE: This function can only handle increasing scales",
                    "void goToScale( float scaleA ) const");
  }
  if (!(scaleA <= workE->maxScale)) return false;
  enter(scaleA);
  return true;
}

void vbf_Scanner::setBitParam(const vbf_BitParam& bitParamA) {
  vbf_PatchBits& bits = workE->bits;
  if (bits.has(bitParamA)) return;
  const ebs_String signature = ebs_String::fromFormat("void %s::createBitImage() const", classId().name());
  if (borderHeightE >= 32) throw ert_Error("%s:\n borderHeightE >= 32", signature.c_str());
  bitParamA.check(signature.c_str());
  // With an outer radius of 4, a side of 8 pixels is refused and one of 9 passes. The int64 keeps
  // the doubling from overflowing.
  if (std::min(bits.picture().width(), bits.picture().height()) <= 2 * int64(bitParamA.outerRadiusE)) {
    throw ert_Error("%s:\n scaled image is too small", signature.c_str());
  }
  bits.create(bitParamA, borderWidthE, borderHeightE);
}

ets_IntRect vbf_Scanner::positions() const {
  return {0, 0, std::max(workE->bits.width() - patchWidthE, 0), std::max(workE->bits.height() - patchHeightE, 0)};
}

const uint32* vbf_Scanner::patch(const ets_Int2DVec& positionA) {
  // With 100 columns and a patch of 24, positions() ends at x = 75, but 76 still fits and is
  // accepted here. Rows stop where positions() does.
  const int32 lastX = workE->bits.width() - patchWidthE, endY = positions().vecMax.y;
  if (positionA.x < 0 || positionA.x > lastX || positionA.y < 0 || positionA.y >= endY) return nullptr;
  return workE->bits.window(positionA.y, positionA.x, positionA.x + patchWidthE);
}

eim_ByteImage vbf_Scanner::grayPatch(const ets_Int2DVec& positionA) const {
  // With a border of 6, position 2 gives corner -4, so the copy starts at column 4 of the patch
  // and the columns before it stay black.
  const ets_Int2DVec corner = positionA - ets_Int2DVec(borderWidthE, borderHeightE);
  const eim_ByteImage& picture = workE->bits.picture();
  const ets_IntRect inside = ets_IntRect(corner, corner + ets_Int2DVec(patchWidthE, patchHeightE)) & picture.rect();
  eim_ByteImage patch(patchWidthE, patchHeightE);
  patch.fill(0);
  if (!inside.isEmpty()) patch.copy(inside.vecMin - corner, picture, inside);
  return patch;
}

ets_Float3DVec vbf_Scanner::toUls(const ets_Int2DVec& positionA) const {
  const float scale = this->scale();
  return {(positionA.x - borderWidthE) * scale + workE->corner.x,
          (positionA.y - borderHeightE) * scale + workE->corner.y, scale};
}

ets_Int2DVec vbf_Scanner::position(const ets_Float3DVec& ulsA) const {
  ets_Int2DVec position;
  // Reverses toUls() at the present scale and ignores the z of ulsA, so the right scale must have
  // been entered before. With border 6, corner 100 and scale 2, x = 120 gives 10, then position
  // 16.
  position.import((ulsA.xy() - workE->corner) * (1 / scale()), ebs_ROUND);
  return position + ets_Int2DVec(borderWidthE, borderHeightE);
}
