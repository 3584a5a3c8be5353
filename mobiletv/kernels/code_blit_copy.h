#pragma once

#include "mobiletv/codegen/code_arm.h"

// Lines of one plane that stay as they are.
struct BlitCopy {
  int bytes;  // of a line
  int lines;
  int dst_stride, src_stride;
  bool blend;  // NEON only: each line is half itself and a quarter each of its neighbours, rounded up
};

// Copies from src to dst; changes both registers.
void blit_copy(BlitCopy copy, code_reg dst, code_reg src);
