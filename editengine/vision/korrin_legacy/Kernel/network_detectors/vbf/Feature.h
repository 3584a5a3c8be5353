#pragma once

#include "foundation/ebs/Arrays.h"

// Judges patches of a binarised image (see BitImage.h) by comparing their bits with stored ones. Detectors chain
// features into stages; an activity above 0 is a hit.
//
// A patch is a pointer to one word for each of its columns, from left to right. Bit r of a word is the pixel in row r,
// the lowest bit the topmost: 32 rows, however high the patch is. Stored words have the same layout.
//
// Features check their data once, as they are read. So evaluating them needs no tests.
class vbf_Feature : public ebs_Object {
  ebs_ABSTRACT_CLASS(vbf_Feature);

  vbf_Feature() = default;
  vbf_Feature(const vbf_Feature&) = default;

  // The columns that the feature reads, and the rows that it was trained on.
  virtual int32 patchWidth() const = 0;
  virtual int32 patchHeight() const = 0;

  virtual float activity(const uint32* patchA) const = 0;
  // The same with no more than the first stages of a feature that has stages. It accepts more, in less time.
  virtual float activity(const uint32* patchA, int32) const { return activity(patchA); }

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

inline const uint32* vbf_words(const ebs_IntArr& arrA) { return reinterpret_cast<const uint32*>(arrA.data()); }

// Adds the weights of the bits that are set. A weight is a binary number with a bit in each of the planes, the heaviest
// first: a single plane selects the bits that count.
uint32 vbf_weigh(uint32 bitsA, const uint32* planesA, int32 countA);

// What the features that look at a patch themselves have in common.
class vbf_PatchFeature : public vbf_Feature {
 public:
  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }

 protected:
  // What each class begins its stream with. Some write shorter labels.
  void beginFields(ebs_Fields& fieldsA, bool hasShortLabelsA = false, int32 versionA = 100);
  // Both throw for what a stream must not hold: a size that is none, an array with fewer elements than are needed.
  void checkSize(int32 minHeightA = 0) const;
  void checkArray(const char* labelA, int64 sizeA, int64 neededA) const;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
};

// Those that answer with a sum of integers, which is scaled.
class vbf_SumFeature : public vbf_PatchFeature {
 public:
  using vbf_Feature::activity;
  float activity(const uint32* patchA) const override {
    return static_cast<float>(static_cast<int32>(sum(patchA))) * activityFactorE;
  }

 protected:
  // Wraps.
  virtual uint32 sum(const uint32* patchA) const = 0;

  float activityFactorE = 0;
};

// Those that hold all their words in one array, unit after unit: one for each column or group of columns.
class vbf_WordFeature : public vbf_SumFeature {
 public:
  void fields(ebs_Fields& fieldsA) override;

 protected:
  virtual bool hasShortLabels() const { return false; }
  // Throws when the data would lead outside the patch or the arrays.
  virtual void checkIntegrity() const = 0;
  void checkWords(int64 neededA) const { checkArray("data arr", dataArrE.size(), neededA); }

  ebs_IntArr dataArrE;
};
