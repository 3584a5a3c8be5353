#pragma once

#include "mobiletv/codegen/code_inst.h"

// Inverse transforms of MS-MPEG4 and WMV: 8x8, and for WMV2 also 8x4, 4x8 and 4x4 samples (width x height).
//
//   kernel.code_build(CodeIdctWmv::idct_gen, IDCT_WMV2, 8, 8, stride, IDCT_ADD);
//   kernel.run(dest, 0, block);
//
// block: 16-bit coefficients in raster order, rows of 8 even where the transform is 4 wide, at a multiple of 16. The
// kernel leaves those that it uses zero.
// With a stride of 0 the results replace the coefficients, unclamped, and nothing is written to dest.
enum IDCT_ALGO { IDCT_WMV1, IDCT_WMV2 };

class CodeIdctWmv {
 public:
  static void idct_gen(CodeContext*, int algorithm, int width, int height, int stride, int mode);  // mode: IdctMode
};
