#pragma once

#include "mobiletv/codegen/code_inst.h"

// The forward DCT of 8x8 samples for JPEG: kernel(coefficients, samples, stride).
//
// coefficients: 64 results of 16 bits in raster order, at a multiple of 16. That of frequencies (u, v) is 8 a(u) a(v)
// times the DCT's, with a(0) = 1 and a(k) = sqrt(2) cos(k pi / 16): whoever quantises divides by that too.
// samples: 8 rows of 8 bytes, `stride` bytes apart, taken as they are: 0 is black, not -128.
class CodeFdct {
 public:
  static void fdct_gen(CodeContext*, int sample_size);  // in bytes: 1
};
