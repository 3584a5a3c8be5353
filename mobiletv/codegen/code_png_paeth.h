#pragma once

#include "mobiletv/codegen/code_compiler.h"

class CodePngPaeth {
 public:
  // kernel(row + bpp): undoes PNG's filter type 4 on a line of row_bytes bytes, in place. Pixels have bpp bytes; the
  // first one is the caller's to restore. The line above, already restored, lies right before this one: there must be
  // one.
  static void do_paeth(CodeContext*, int bpp, int row_bytes);
};
