#pragma once

#include "mobiletv/codegen/code_compiler.h"

// Undoes PNG's filter type 4 on a line of row_bytes bytes, in place.
//
//   PngPaethKernel paeth;
//   code_build_png_paeth(paeth, bpp, row_bytes);
//   paeth(row + bpp);
//
// Pixels have bpp bytes; the first one is the caller's to restore. The line above, already restored, lies right before
// this one: there must be one.
using PngPaethKernel = Kernel<void(uint8_t* second_pixel)>;

void code_build_png_paeth(PngPaethKernel& kernel, int bpp, int row_bytes);

class CodePngPaeth {
 public:
  static void do_paeth(CodeContext*, int bpp, int row_bytes);
};
