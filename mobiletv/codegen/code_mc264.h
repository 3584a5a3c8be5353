#pragma once

#include "mobiletv/codegen/code_mcomp.h"

// Luma interpolation of H.264, RV30 and RV40: filters along rows and columns, from which the decoders compose the
// positions between samples.
//
//   kernel(dst, src, stride, count)
//
// dst and src are the top left samples of the block. The stride is that of the picture, which is also compiled in, and
// of the buffer that takes 16-bit sums between two passes: its rows are as far apart as those of the picture. Stride
// and buffer are multiples of 4.
//
//   mode  filters                    reads                  gives                    `length`  `count`
//   0     along rows                 samples                samples                  columns   rows
//   1     along columns              samples                samples                  rows      columns
//   2     along rows, first of two   samples, from the row  sums, neither rounded    columns   rows: those of the block
//                                    of the first tap on    nor clipped                        and one less than taps
//   3     along columns, second      the sums of mode 2     samples                  rows      columns
//
// Up to 7 bytes right of the samples that the filter needs are read as well.

enum MC264Filter {         // taps; the block's sample meets the one in brackets
  MC_RV30_THIRD,           // -1 [12] 6 -1
  MC_RV30_TWO_THIRDS,      // -1 [6] 12 -1
  MC_RV30_CENTRE,          // [6] 9 1
  MC_RV40_QUARTER,         // 1 -5 [52] 20 -5 1
  MC_HALF,                 // 1 -5 [20] 20 -5 1
  MC_RV40_THREE_QUARTERS,  // 1 -5 [20] 52 -5 1
};

// The kernels of the H.264 decoder.
class CodeMC264 {
 public:
  // `length` is 16, 8 or 4; `strip` columns, 8 or 4, are filtered at once with NEON in modes 1 and 3.
  static void do_mcomp(CodeContext*, int mode, int stride, int length, int strip, int variant);

  void build(int stride);

  // For widths 16, 8 and 4 each: copy, average with the block that is there, the same from an aligned source. Then
  // modes 0 to 3 of MC_HALF, for lengths 16, 8 and 4 each, and in modes 1 and 3 also for blocks of 4 columns and 8
  // rows.
  CodeCompiler kernels[23];
};

// The kernels of the RV30 and RV40 decoders. Those that a codec has no use for stay empty.
class CodeMCRV34 {
 public:
  void build(bool is_rv30, int stride);

  // 0 to 5    for widths 16 and 8 each: copy, average with the block that is there, the same from an aligned source
  // 6 to 9    RV40, for widths 16 and 8 each: half a sample to the right and down, and the average of that
  // 10 to 33  place 10 + 6 * mode + 3 * (length is 8) + filter, counted from the codec's first one
  CodeCompiler kernels[34];
};
