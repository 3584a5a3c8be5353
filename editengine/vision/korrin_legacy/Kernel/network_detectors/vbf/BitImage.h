#pragma once

#include "images/eim/ByteImage.h"
#include "network_detectors/vbf/BitParam.h"

// A gray image with one bit for each pixel, as a vbf_BitParam says: what vbf_Feature looks at. Pixels beyond the image
// count as black.
class vbf_BitImage {
 public:
  // The inner radius must be less than the outer one. The bits in a border around the image are 0.
  void create(const eim_ByteImage& imageA, const vbf_BitParam& bitParamA, int32 borderWidthA = 0,
              int32 borderHeightA = 0);

  int32 width() const { return bandsE.width(); }
  int32 height() const { return heightE; }

  // Puts the rows from yA to yA + 31 of the columns from x1A on, up to x2A, into a word each, the topmost row into the
  // lowest bit. Rows below the image are 0.
  void window(int32 yA, int32 x1A, int32 x2A, uint32* wordsA) const;

 private:
  eim_TmplImage<uint32> bandsE;  // of 32 rows each; bit r of a word in band b is row 32 b + r
  int32 heightE = 0;
};

// Sharpens an image in both directions before it becomes bits.
void vbf_preFilter(const eim_ByteImage& imageA, eim_ByteImage& resultA);
