#pragma once

#include "foundation/ert/Scratch.h"
#include "network_detectors/vbf/PatchBits.h"

// Moves a patch over parts of a picture that is reduced by a power of two. What is reduced by 2^n has 2^n phases in
// each direction, which begin at different pixels: together they see the patch at every position of the picture.
//
//   scanner.assign(picture);
//   do {
//     scanner.setBitParam(param);
//     scanner.setRegion(region);
//     scanner.scan([&](int32 position, const uint32* patch) { ... });
//   } while (scanner.nextPhase());
//
// Positions are numbered row by row in the region.
class vbf_LocalScanner : public ebs_Object {
  ebs_CLASS(vbf_LocalScanner);

  void fields(ebs_Fields& fieldsA) override;
  // Throws for settings with which a scan would leave its buffers.
  void checkIntegrity() const;

  // Begins with the first phase, the region being the whole picture.
  void assign(const eim_ByteImage& imageA);
  // False behind the last phase.
  bool nextPhase();
  // Makes the bit image, unless it is there. To be called in each phase before what follows.
  void setBitParam(const vbf_BitParam& bitParamA);

  // The part of the picture in which patches lie. One that is no larger than the patch has no positions.
  void setRegion(const ets_IntRect& regionA) { workE->region = regionA; }
  int32 positionCount() const;
  template <class Function>
  void scan(Function functionA) {
    int32 position = 0;
    workE->bits.scan(corners(), patchWidthE, 1,
                     [&](const ets_Int2DVec&, const uint32* patch) { functionA(position++, patch); });
  }
  // The patch at a position, valid until the next call. Throws when the region has no such position.
  const uint32* patch(int32 positionA);
  // The middle of the patch, in the picture.
  ets_Float2DVec center(int32 positionA) const;

  int32 patchWidthE = 24;  // in the reduced picture
  int32 patchHeightE = 24;
  int32 scaleExpE = 0;  // the picture is reduced by 2^scaleExpE

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  struct Work {
    eim_ByteImage image;
    ets_Int2DVec phase;
    ets_IntRect region;
    vbf_PatchBits bits;
  };

  void reduce();
  // Those of the patches in the region, in the bit image.
  ets_IntRect corners() const;
  ets_Int2DVec corner(int32 positionA) const;

  ert_Scratch<Work> workE;
};
