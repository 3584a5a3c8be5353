#pragma once

#include "patch_detectors/vlf/CellShapes.h"
#include "patch_detectors/vpf/Feature.h"

// A feature that knows the size of its patch itself.
class vpf_SizedFeature : public vpf_Feature {
 public:
  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }

 protected:
  // Both sizes, one behind the other. Refuses those that no patch has.
  void sizeFields(ebs_Fields& fieldsA);
  // Refuses what was read unless each array has at least as many elements as the patch or the other fields ask for.
  static void checkSizes(ebs_Fields& fieldsA, std::initializer_list<std::pair<int64, int64>> sizesAndNeededA);

  int32 pixels() const { return patchWidthE * patchHeightE; }
  bool contains(const vlf_PixelRect& rectA) const {
    return rectA.x >= 0 && rectA.y >= 0 && rectA.width >= 0 && rectA.height >= 0 &&
           rectA.width <= patchWidthE - rectA.x && rectA.height <= patchHeightE - rectA.y;
  }

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
};

// Of a table with an answer for each whole number from 0 on: the one that is nearest to valueA.
inline float vpf_answer(const float* tableA, int32 tblSizeA, float valueA) {
  return tableA[std::clamp(ebs_round(valueA), 0, tblSizeA - 1)];
}
