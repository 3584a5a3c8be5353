#include "network_detectors/vbf/LocalScanner.h"

#include "foundation/ebs/Limits.h"
#include "patch_detectors/vlf/Pyramid.h"

void vbf_LocalScanner::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =  ", patchWidthE);
  fieldsA("patch height = ", patchHeightE);
  fieldsA("scale exp =    ", scaleExpE);
  if (fieldsA.reading()) checkIntegrity();
}

void vbf_LocalScanner::checkIntegrity() const {
  const double phases = std::exp2(2.0 * scaleExpE);
  if (patchWidthE >= 0 && patchWidthE <= ebs_MAX_STEPS && patchHeightE >= 0 && patchHeightE <= ebs_MAX_STEPS &&
      scaleExpE >= 0 && phases <= ebs_MAX_STEPS) {
    return;
  }
  throw ert_Error("void vbf_LocalScanner::checkIntegrity() const:\ninvalid patch size (%i x %i) or scale exp (%i)",
                  patchWidthE, patchHeightE, scaleExpE);
}

void vbf_LocalScanner::assign(const eim_ByteImage& imageA) {
  workE->image = imageA;
  workE->phase = {};
  workE->region = imageA.rect();
  reduce();
}

bool vbf_LocalScanner::nextPhase() {
  const int32 phases = 1 << scaleExpE;
  ets_Int2DVec& phase = workE->phase;
  if (phase.x + 1 < phases) {
    ++phase.x;
  } else if (phase.y + 1 < phases) {
    phase = {0, phase.y + 1};
  } else {
    return false;
  }
  reduce();
  return true;
}

void vbf_LocalScanner::reduce() {
  const ets_IntRect all = workE->image.rect();
  vlf_Pyramid pyramid(workE->image, all & ets_IntRect(workE->phase, all.vecMax));
  for (int32 i = 0; i < scaleExpE; ++i) pyramid.halve();
  workE->bits.newPicture() = pyramid.image();
}

void vbf_LocalScanner::setBitParam(const vbf_BitParam& bitParamA) {
  constexpr char kSignature[] = "void vbf_LocalScanner::createBitImage() const";
  vbf_PatchBits& bits = workE->bits;
  if (bits.has(bitParamA)) return;
  bitParamA.check(kSignature);
  if (std::min(bits.picture().width(), bits.picture().height()) <= 2 * int64(bitParamA.outerRadiusE) + 1) {
    throw ert_Error("%s:\n image is too small", kSignature);
  }
  bits.create(bitParamA);
}

ets_IntRect vbf_LocalScanner::corners() const {
  const ets_IntRect& region = workE->region;
  const ets_Int2DVec min(std::max(region.vecMin.x >> scaleExpE, 0), std::max(region.vecMin.y >> scaleExpE, 0));
  const ets_Int2DVec end(std::min(region.vecMax.x >> scaleExpE, workE->bits.width()) - patchWidthE,
                         std::min(region.vecMax.y >> scaleExpE, workE->bits.height()) - patchHeightE);
  return {min, ets_Int2DVec(std::max(min.x, end.x), std::max(min.y, end.y))};
}

int32 vbf_LocalScanner::positionCount() const {
  const ets_IntRect corners = this->corners();
  return corners.width() * corners.height();
}

ets_Int2DVec vbf_LocalScanner::corner(int32 positionA) const {
  const ets_IntRect corners = this->corners();
  if (positionA < 0 || positionA >= corners.width() * corners.height()) {
    throw ert_Error("%s:\n%s out of range", "void vbf_LocalScanner::goTo( int32 xA, int32 yA ) const",
                    corners.width() == 0 ? "xA" : "yA");
  }
  return corners.vecMin + ets_Int2DVec(positionA % corners.width(), positionA / corners.width());
}

const uint32* vbf_LocalScanner::patch(int32 positionA) {
  const ets_Int2DVec corner = this->corner(positionA);
  return workE->bits.window(corner.y, corner.x, corner.x + patchWidthE);
}

ets_Float2DVec vbf_LocalScanner::center(int32 positionA) const {
  const ets_Int2DVec corner = this->corner(positionA);
  const float scale = 1 << scaleExpE;
  return ets_Float2DVec(workE->phase) +
         ets_Float2DVec(corner.x + patchWidthE * 0.5f, corner.y + patchHeightE * 0.5f) * scale;
}
