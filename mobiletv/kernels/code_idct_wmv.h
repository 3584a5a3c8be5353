#pragma once

#include "mobiletv/kernels/code_idct.h"

// Inverse transforms of MS-MPEG4 and WMV: 8x8, and for WMV2 also 8x4, 4x8 and 4x4 samples (width x height).
//
//   IdctWmvKernel add;
//   code_build_idct_wmv(add, IDCT_WMV2, 8, 8, stride, IDCT_ADD);
//   add(dest, 0, block);
//
// The stride is compiled in; the second argument has no meaning.
// block: coefficients in raster order, rows of 8 even where the transform is 4 wide, at a multiple of 16. The kernel
// leaves those that it uses zero.
// With a stride of 0 the results replace the coefficients, unclamped, and nothing is written to dest.
using IdctWmvKernel = Kernel<void(uint8_t* dest, int, int16_t* block)>;

enum IDCT_ALGO { IDCT_WMV1, IDCT_WMV2 };  // the first one also for MS-MPEG4

void code_build_idct_wmv(IdctWmvKernel& kernel, IDCT_ALGO algorithm, int width, int height, int stride, IdctMode mode);

class CodeIdctWmv {
 public:
  static void idct_gen(CodeContext*, int algorithm, int width, int height, int stride, int mode);  // mode: IdctMode
};
