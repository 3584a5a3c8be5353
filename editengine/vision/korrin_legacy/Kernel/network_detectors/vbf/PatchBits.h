#pragma once

#include <optional>
#include <vector>

#include "network_detectors/vbf/BitImage.h"

// What the scanners of this library look at: a picture, its bits, and the window through which features see them.
// Positions are those of a patch's upper left corner in the bit image, with its border.
class vbf_PatchBits {
 public:
  // To be filled with another picture, whose bits are not made yet.
  eim_ByteImage& newPicture() {
    bitParamE.reset();
    return pictureE;
  }
  const eim_ByteImage& picture() const { return pictureE; }

  bool has(const vbf_BitParam& bitParamA) const { return bitParamE == bitParamA; }
  void create(const vbf_BitParam& bitParamA, int32 borderWidthA = 0, int32 borderHeightA = 0) {
    bitsE.create(pictureE, bitParamA, borderWidthA, borderHeightA);
    bitParamE = bitParamA;
  }
  int32 width() const { return bitsE.width(); }
  int32 height() const { return bitsE.height(); }

  // The columns from x1A up to x2A at a row, valid until the next call.
  const uint32* window(int32 yA, int32 x1A, int32 x2A) {
    windowE.resize(x2A - x1A);
    bitsE.window(yA, x1A, x2A, windowE.data());
    return windowE.data();
  }
  // Calls the function with each position in a rectangle, on a grid, and with the patch there.
  template <class Function>
  void scan(const ets_IntRect& positionsA, int32 patchWidthA, int32 stepA, Function functionA) {
    if (positionsA.isEmpty()) return;
    const int32 left = positionsA.vecMin.x, right = positionsA.vecMax.x;
    for (int32 y = positionsA.vecMin.y; y < positionsA.vecMax.y; y += stepA) {
      const uint32* const row = window(y, left, right - 1 + patchWidthA);
      for (int32 x = left; x < right; x += stepA) functionA(ets_Int2DVec(x, y), row + (x - left));
    }
  }

 private:
  eim_ByteImage pictureE;
  std::optional<vbf_BitParam> bitParamE;  // of the bits; none before they are made
  vbf_BitImage bitsE;
  std::vector<uint32> windowE;
};
