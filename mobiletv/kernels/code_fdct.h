#pragma once

#include "mobiletv/codegen/code_compiler.h"

// The forward DCT of 8x8 samples for JPEG.
//
//   FdctKernel fdct;
//   code_build_fdct(fdct);
//   fdct(coefficients, samples, stride);
//
// coefficients: 64 results of 16 bits in raster order, at a multiple of 16. That of frequencies (u, v) is 8 a(u) a(v)
// times the DCT's, with a(0) = 1 and a(k) = sqrt(2) cos(k pi / 16): whoever quantises divides by that too.
// samples: 8 rows of 8 bytes, `stride` bytes apart, taken as they are: 0 is black, not -128.
using FdctKernel = Kernel<void(int16_t* coefficients, const uint8_t* samples, int stride)>;

void code_build_fdct(FdctKernel& kernel);

class CodeFdct {
 public:
  static void fdct_gen(CodeContext*, int sample_size);  // in bytes: 1
};
