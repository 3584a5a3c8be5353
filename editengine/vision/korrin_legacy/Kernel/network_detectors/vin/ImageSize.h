#pragma once

#include "mathematics/ets/Points.h"

// The upper left corner of a region in a network's image.
using vin_Offset = ets_Int2DVec;

class vin_ImageSize : public ebs_Object {
  ebs_CLASS(vin_ImageSize);

  vin_ImageSize() = default;
  vin_ImageSize(int32 wA, int32 hA) : w(wA), h(hA) {}

  void fields(ebs_Fields& fieldsA) override;

  int64 area() const { return int64(w) * h; }
  bool isSame(const vin_ImageSize& sizeA) const { return w == sizeA.w && h == sizeA.h; }
  // Whether a region lies inside an image of this size.
  bool fits(const vin_Offset& offsetA, const vin_ImageSize& sizeA) const;

  int32 w = 0;
  int32 h = 0;
};

class vin_Region : public ebs_Object {
  ebs_CLASS(vin_Region);

  void fields(ebs_Fields& fieldsA) override;

  vin_Offset offsetE;
  vin_ImageSize sizeE;
};

// Throws unless the region lies inside an image of the size imageA. The message begins with the signature.
void vin_checkArea(const char* signatureA, const vin_Offset& offsetA, const vin_ImageSize& sizeA,
                   const vin_ImageSize& imageA);
