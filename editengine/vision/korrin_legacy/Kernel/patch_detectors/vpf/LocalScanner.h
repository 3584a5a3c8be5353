#pragma once

#include "patch_detectors/vlf/Picture.h"

// Moves a window over a region of a picture as it is; a vpf_SatScanner also does so at other scales.
class vpf_LocalScanner : public ebs_Object {
  ebs_CLASS(vpf_LocalScanner);

  vpf_LocalScanner() = default;
  vpf_LocalScanner(int32 patchWidthA, int32 patchHeightA) : patchWidthE(patchWidthA), patchHeightE(patchHeightA) {}

  void fields(ebs_Fields& fieldsA) override;

  // Calls functionA( window ) for each position in the region, of which the first always counts when the window fits.
  // Others that touch its right or lower side are left out. The picture must be prepared for windows of this size.
  template <class Function>
  void forPositions(vlf_Picture& pictureA, const ets_IntRect& regionA, Function functionA) const;

  int32 patchWidthE = 24;
  int32 patchHeightE = 24;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

template <class Function>
void vpf_LocalScanner::forPositions(vlf_Picture& pictureA, const ets_IntRect& regionA, Function functionA) const {
  const ets_IntRect region = regionA & pictureA.pixelsE.rect();
  if (region.width() < patchWidthE || region.height() < patchHeightE) return;
  const int32 left = region.vecMin.x, right = std::max(region.vecMax.x - patchWidthE, left + 1);
  const int32 top = region.vecMin.y, bottom = std::max(region.vecMax.y - patchHeightE, top + 1);
  for (int32 y = top; y < bottom; ++y) {
    for (int32 x = left; x < right; ++x) functionA(pictureA.window(x, y));
  }
}
