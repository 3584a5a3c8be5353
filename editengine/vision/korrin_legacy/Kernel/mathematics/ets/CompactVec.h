#pragma once

#include "mathematics/ets/Vectors.h"

// A vector whose elements are integers of 2 to 16 bits, times one factor. The integers lie behind one another in 16-bit
// words, the lowest bits first.
class ets_CompactVec : public ebs_Object {
  ebs_CLASS(ets_CompactVec);

  ets_CompactVec() = default;
  ets_CompactVec(const ets_FloatVec& vecA, int32 bitsA) { create(vecA, bitsA); }

  void fields(ebs_Fields& fieldsA) override;
  void free() override { *this = ets_CompactVec(); }

  // Takes the nearest values that bitsA bits can hold. Throws for other than 2 to 16 bits.
  void create(const ets_FloatVec& vecA, int32 bitsA);
  ets_FloatVec expanded() const;

  int32 size() const { return sizeE; }
  int32 bits() const { return bitsE; }

  // Dot products. The other vector must have the same size, and there must be as many floats.
  float operator*(const ets_CompactVec& vecA) const;
  float operator*(const float* floatsA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override;

 private:
  class Decoder;

  int32 sizeE = 0;
  int32 bitsE = 8;
  float bwdFactorE = 0;  // from the integers, taken as the high bits of 16, to the elements
  ebs_ShortArr dataArrE;
};
