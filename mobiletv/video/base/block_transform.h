#pragma once

#include <stdint.h>

#include "mobiletv/kernels/code_idct.h"

// The inverse DCT of decoders that predict blocks: intra blocks are put into the picture, others added to it.
struct BlockTransform {
  void build() {
    code_build_idct(put, permutation, IDCT_PUT);
    code_build_idct(add, permutation, IDCT_ADD);
  }

  // Turns places in raster order into those that the kernels expect.
  void permute(const uint8_t (&scan)[64], uint8_t (&places)[64]) const {
    for (int i = 0; i < 64; ++i) places[i] = permutation[scan[i]];
  }

  IdctKernel put, add;
  uint8_t permutation[64];
};
