#pragma once

#include "mobiletv/codegen/code_compiler.h"

// Chroma interpolation at eighths of a sample, for H.264, RV30, RV40 and the MS-MPEG4 family. One call predicts a block
// in both chroma planes.
//
//   kernel(dst, src, position, stride, plane_gap)
//
// dst and src are the top left samples of the block in the first plane; those of the second lie plane_gap bytes
// further. position = eighths to the right + 8 * eighths down + 64 * rows. With NEON the number of rows is even. dst
// and the stride are multiples of 4, for blocks of width 2 of 2.

enum ChromaRounding {
  CHROMA_ROUND_LESS,  // for pictures without rounding of the MS-MPEG4 family
  CHROMA_ROUND,
  CHROMA_ROUND_RV40,  // depends on the position
};

// Both take the block's width (8, 4 or 2) and whether the prediction is averaged with the block that is there.
class CodeChromaMC264C {
 public:
  static void do_mcomp(CodeContext*, int width, int avg, int rnd_mode, int plane_gap, int stride);
};
class CodeChromaMC264Neon {
 public:
  static void do_mcomp(CodeContext*, int width, int avg, int rnd_mode);
};

// Builds the kernel with the generator for this processor.
void code_build_chroma_mc(CodeCompiler& kernel, int width, int avg, int rnd_mode, int plane_gap, int stride);
