#pragma once

#include <array>

#include "cues/evc/Cue.h"
#include "cues/evc/Template.h"
#include "foundation/ebs/ObjectRef.h"
#include "images/eim/ByteImage.h"
#include "images/eim/FloatImage.h"
#include "mathematics/egp/SpatialGraph.h"

// Templates of bits; ebs/Bits.h says how they lie in words.

// The share of equal bits of two strings.
float vfh_bitSim(const uint32* aA, const uint32* bA, int32 bitsA);

// Also takes an array of floats: which of them are positive. Of strings that differ in size, the first bits count.
class vfh_BitCue : public evc_Cue {
  ebs_CLASS(vfh_BitCue);

  vfh_BitCue() = default;
  explicit vfh_BitCue(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;
  void free() override { *this = vfh_BitCue(); }

  int32 size() const { return sizeE; }
  const ebs_IntArr& bitArr() const { return bitArrE; }

 protected:
  float similarity(const evc_Cue& cueA) const override;
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  int32 sizeE = 0;
  ebs_IntArr bitArrE;
};

// A picture of a face in which each pixel is brighter than its surroundings or not.
class vfh_BitImgCue : public evc_Cue {
  ebs_CLASS(vfh_BitImgCue);

  // A square of 16 or 32 pixels: a word for each row.
  struct Patch {
    int32 width = 0;
    std::array<uint32, 32> rows{};
  };

  void fields(ebs_Fields& fieldsA) override;

  // Compares each pixel with the mean of the square of 2 * radius + 1 around it. Beyond the image it is black.
  void binarize(const eim_ByteImage& imageA, int32 radiusA);

  int32 width() const { return widthE; }
  int32 height() const { return imageE.height(); }
  int32 wordsPerRow() const { return imageE.width(); }

  // Throws when the patch does not lie in the image.
  Patch patch(int32 xA, int32 yA, int32 widthA) const;
  // The place in a window of places where the patch fits best; the first of equal ones. Without a place the vector
  // stays as it is. Returns how many pixels differ.
  uint32 match(const ets_IntRect& windowA, const Patch& patchA, ets_Int2DVec& bestA) const;

  ebs_RefTo<egp_SpatialGraph> refGraphE;  // the landmarks in the picture

 private:
  // How many pixels differ from those at this place.
  uint32 difference(int32 xA, int32 yA, const Patch& patchA) const;
  void checkPlace(int32 xA, int32 yA, int32 widthA) const;
  uint32 rowAt(int32 xA, int32 yA, uint32 maskA) const;

  int32 widthE = 0;
  eim_IntImage imageE;  // the words
};

// Strings of the same size with a weight each. Also takes a vfr_SivCue of vfh_BitCues. As a template (see
// evc/Template.h), which others compare but the kernel does not take back:
//   word 2     0, the number of this format
//        3     the number of strings
//        4, 5  the bits, and the words, of each
//        6, 7  centre and factor of the map to similarities, times 2^16
//        8 ..  the weights, times 2^30; then the strings
//        last  the checksum
class vfh_BitVecArrCue : public evc_Cue {
  ebs_CLASS(vfh_BitVecArrCue);

  vfh_BitVecArrCue() = default;
  explicit vfh_BitVecArrCue(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;

  int32 exportArrSize() const override { return sizeE + dataE.size() + kHeaderSize + 1; }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  int32 size() const { return sizeE; }

  static constexpr int32 kHeaderSize = 8;

 protected:
  float similarity(const evc_Cue& cueA) const override;
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  const uint32* block(int32 indexA) const {
    return reinterpret_cast<const uint32*>(dataE.data()) + int64(indexA) * blockSizeE;
  }

  int32 sizeE = 0;
  int32 subSizeE = 0;    // the bits of a string
  int32 blockSizeE = 0;  // its words
  float fermiCenterE = 0;
  float fermiFactorE = 0;
  ebs_FloatArr wgtArrE;
  ebs_IntArr dataE;
};
