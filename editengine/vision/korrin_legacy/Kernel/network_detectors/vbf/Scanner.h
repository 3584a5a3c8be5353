#pragma once

#include <optional>

#include "foundation/ert/Scratch.h"
#include "network_detectors/vbf/PatchBits.h"
#include "patch_detectors/vlf/Pyramid.h"
#include "patch_detectors/vlf/SearchLimit.h"

// Moves a patch over an image that is reduced step by step and made into bits. Positions are those of the patch's upper
// left corner in the bit image of the present scale, with its border.
//
//   scanner.assign(image);
//   do {
//     scanner.setBitParam(param);
//     scanner.scan(scanner.positions(), 1, [&](const ets_Int2DVec& position, const uint32* patch) { ... });
//   } while (scanner.nextScale());
class vbf_Scanner : public ebs_Object {
  ebs_CLASS(vbf_Scanner);

  void fields(ebs_Fields& fieldsA) override;
  // Throws for settings with which a scan would not end or leave its buffers.
  void checkIntegrity() const;

  // Begins at the first scale. An empty region stands for the whole image.
  void assign(const eim_ByteImage& imageA, const ets_IntRect& regionA = {});
  float scale() const { return workE->scale; }
  // Notes at how many patches a search looks, and throws when it is too much for the region. Wide ones take longer.
  void count(int64 patchesA) { workE->limit.count(patchesA * (1 + patchWidthE / 16)); }
  // Both answer false, and do nothing, when the image does not allow the scale. The second throws for a smaller one.
  bool nextScale();
  bool goToScale(float scaleA);

  // Makes the bit image, unless it is there. To be called at each scale before what follows.
  void setBitParam(const vbf_BitParam& bitParamA);

  // All positions, without those at the right and the lower side.
  ets_IntRect positions() const;
  // Calls the function with each position in a rectangle, on a grid, and with the patch there.
  template <class Function>
  void scan(const ets_IntRect& positionsA, int32 stepA, Function functionA) {
    workE->bits.scan(positionsA & positions(), patchWidthE, stepA, functionA);
  }
  // The patch at a position, valid until the next call. Null when it would leave the bit image.
  const uint32* patch(const ets_Int2DVec& positionA);
  // The same in gray, on a black border.
  eim_ByteImage grayPatch(const ets_Int2DVec& positionA) const;

  // Between positions and upper left corners in the image, with the scale as z.
  ets_Float3DVec toUls(const ets_Int2DVec& positionA) const;
  ets_Int2DVec position(const ets_Float3DVec& ulsA) const;

  int32 patchWidthE = 24;
  int32 patchHeightE = 24;
  float minScaleE = 1;
  float maxScaleE = 6;  // below 0: as far as the image allows
  float scaleStepE = 1.1;
  int32 borderWidthE = 0;
  int32 borderHeightE = 0;
  bool preFilterE = false;
  int32 minWidthE = -1;  // to which the image may be reduced, when that is more than the patch
  int32 minHeightE = -1;

 protected:
  // All of them. The border, the pre filter and the smallest size came with the versions behind firstVersionA.
  void settings(ebs_Fields& fieldsA, int32 firstVersionA);
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  struct Work {
    std::optional<vlf_Pyramid> pyramid;
    vlf_SearchLimit limit;
    ets_Float2DVec corner;  // of the region in the image
    float scale = 1;
    float maxScale = 0;
    vbf_PatchBits bits;
  };

  void enter(float scaleA);

  ert_Scratch<Work> workE;
};
