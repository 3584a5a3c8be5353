#pragma once

#include "mobiletv/codegen/code_inst.h"

// Inverse transforms of H.264 for blocks of `size` = 4 or 8: kernel(dest, block, stride) adds the residual to the
// samples at dest and clamps to 0..255. The block, at a multiple of 4, holds size x size coefficients of 16 bits, that
// of horizontal frequency x and vertical frequency y at size * x + y, and is all zero afterwards.

// For processors without NEON.
class CodeIdct264C {
 public:
  static void do_idct(CodeContext*, int size, int);
};

class CodeIdct264Sse2 {
 public:
  static void do_idct(CodeContext*, int size, int);
};
