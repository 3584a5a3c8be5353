#pragma once

#include "images/eim/ByteImage.h"
#include "images/eim/FloatImage.h"

// The largest picture that a detector makes for itself out of an image or a part of one.
constexpr int32 vlf_MAX_PIXELS = 1 << 26;

// A margin around a picture, in which windows can show an object that the picture cuts off. It is grey, or fades from
// the picture to grey.
struct vlf_Border {
  int32 widthE = 0;
  int32 heightE = 0;
  float softeningE = 0;  // 0 for grey, up to 1 for the picture's edge going on
};

// Gives a picture at a series of growing reductions. It is halved on the way, so that only a factor between 1 and 2
// remains for interpolation, in integers that are the same on every processor.
class vlf_Pyramid {
 public:
  vlf_Pyramid(const eim_ByteImage& imageA, const ets_IntRect& sectionA) { imageE.copy(imageA, sectionA); }

  // Doubles the picture as often as a scale below 1 asks for. Throws when it would become too large.
  void enlargeFor(float scaleA);
  // The picture divided by a scale, which must not be smaller than the one before, with a border around it.
  void reduce(float scaleA, eim_ByteImage& resultA, const vlf_Border& borderA = {});

 private:
  void enlarge();
  void halve();

  eim_ByteImage imageE;
  int32 levelE = 0;  // how often it was halved; below 0 doubled
};

// The integral images of a picture, or of a band of its rows that moves down, to save memory.
class vlf_IntegralBand {
 public:
  // Begins with the first rows of a picture, which must exist for as long as the band moves.
  void reset(const eim_ByteImage& imageA, int32 rowsA);
  // Moves the band until it contains the given rows. It must have room for them and not leave out any row.
  void show(int32 firstRowA, int32 rowsA);

  const eim_IntImage& sums() const { return sumsE; }
  const eim_IntImage& squareSums() const { return squareSumsE; }
  int32 firstRow() const { return firstRowE; }

 private:
  int32 rows() const { return sumsE.height() - 1; }
  // Makes the elements below those of the given row and the ones above it.
  void fill(int32 rowA);

  const eim_ByteImage* imagePtrE = nullptr;
  eim_IntImage sumsE;
  eim_IntImage squareSumsE;
  int32 firstRowE = 0;
};
