#pragma once

#include "cues/evc/Cue.h"
#include "cues/evc/Template.h"

// Templates of small integers, several in each 32-bit word, the first in the lowest bits. A value of q bits stands for
// its distance from the middle of all values.

// Values of any size. As a template (see evc/Template.h):
//   word 2     0, the number of this format
//        3     the format id of the feature
//        4, 5  the number of values, the bits of each
//        6     how many there are in a word
//        7     inv norm, as a float
//        8     image stamp
//        9     the number of words from 11 on
//        10    the checksum
//        11 .. the values
class vqc_Cue : public evc_Cue {
  ebs_CLASS(vqc_Cue);

  void fields(ebs_Fields& fieldsA) override;

  int32 formatId() const override { return formatIdE; }
  int32 exportArrSize() const override { return kHeaderSize + dataE.size(); }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  int32 size() const { return sizeE; }
  int32 bits() const { return bitsE; }
  // Becomes so many values, all 0. Throws for other than 1 to 32 bits.
  void size(int32 sizeA, int32 bitsA);
  // A value must still be 0 when it is set.
  void set(int32 indexA, uint32 valueA) { dataE[indexA / packSizeE] |= valueA << indexA % packSizeE * bitsE; }
  evc_Words data() const { return evc_words(reinterpret_cast<const uint32*>(dataE.data()), dataE.size()); }

  static constexpr int32 kHeaderSize = 11;

  int32 formatIdE = 0;
  float invNormE = 1;      // 1 / the root of the similarity to itself
  uint32 imageStampE = 0;  // tells pictures apart; 0 when unknown

 private:
  int32 sizeE = 0;
  int32 bitsE = 0;
  int32 packSizeE = 0;
  ebs_IntArr dataE;
};

// Values of 4 bits. A wrong bit of the template can be mended. It is kept as it is exported:
//   word 2     the checksum
//        3     the format id of the feature
//        4, 5  parity, see HammingCode.h
//        6     the score, times 2^28; -1 without one
//        7     the number of values, a multiple of 8
//        8     inv norm, as a float
//        11 .. the values
// Also takes a vqc_Cue of 4 bits.
class vqc_AdvancedCue : public evc_Cue {
  ebs_CLASS(vqc_AdvancedCue);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { dataE.clear(); }

  // -1 when there is no template.
  int32 formatId() const override;
  float score() const override;
  // Closes the template again, if it was closed.
  void score(float scoreA) override;
  int32 exportArrSize() const override { return dataE.size(); }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  // Becomes an open template of so many values, all 0. Throws unless it is a multiple of 8.
  void alloc(int32 cueSizeA);
  // What an open template needs beside its values.
  void setHeader(int32 formatIdA, float scoreA, float invNormA);
  // Closes the template with checksum and parity.
  void finalize();
  // Throws when the template is damaged or open.
  void checkConsistency() const;

  evc_Words words() const { return evc_words(reinterpret_cast<const uint32*>(dataE.data()), dataE.size()); }

  static constexpr int32 kHeaderSize = 11;
  static constexpr int32 kParity = 4, kNegParity = 5;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  std::span<uint32> mutableWords() { return {reinterpret_cast<uint32*>(dataE.data()), size_t(dataE.size())}; }

  ebs_IntArr dataE;
};
