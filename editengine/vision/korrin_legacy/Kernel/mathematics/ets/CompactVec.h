#pragma once

#include <cstring>

#include "mathematics/ets/Vectors.h"

// Reads integers of 2 to 16 bits that lie behind one another in 16-bit words, the lowest bits first. The words may be
// halves of those of a template.
class ets_PackedIntegers {
 public:
  ets_PackedIntegers(const void* wordsA, int32 bitsA) : wordE(static_cast<const uint16*>(wordsA)), bitsE(bitsA) {}

  // The next one as the upper bits of 16.
  int16 next() {
    if (heldBitsE < bitsE) {
      uint16 word;
      std::memcpy(&word, wordE++, sizeof word);
      heldE |= uint32(word) << heldBitsE;
      heldBitsE += 16;
    }
    const int16 integer = static_cast<int16>(heldE << (16 - bitsE));
    heldE >>= bitsE;
    heldBitsE -= bitsE;
    return integer;
  }

 private:
  const uint16* wordE;
  const int32 bitsE;
  uint32 heldE = 0;
  int32 heldBitsE = 0;
};

// A vector whose elements are packed integers, times one factor.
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
  bool equals(const ebs_Object& objectA) const override { return hasSameFields(objectA); }

 private:
  ets_PackedIntegers integers() const { return {dataArrE.data(), bitsE}; }

  int32 sizeE = 0;
  int32 bitsE = 8;
  float bwdFactorE = 0;  // from the integers, taken as the high bits of 16, to the elements
  ebs_ShortArr dataArrE;
};
