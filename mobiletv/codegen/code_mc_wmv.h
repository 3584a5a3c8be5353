#pragma once

#include "mobiletv/codegen/code_compiler.h"

// Luma interpolation of WMV2 at quarter samples.
//
//   kernel(dst, src)
//
// predicts a block of 16 x 16; dst and src are its top left samples in the picture and in the reference picture.
class CodeMCWmv {
 public:
  // Modes 0 to 3: that many quarters to the right. Modes 4 to 7: the same half a sample further down.
  static void do_mcomp(CodeContext*, int mode, int stride);
};
