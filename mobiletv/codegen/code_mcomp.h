#pragma once

#include "mobiletv/codegen/code_compiler.h"

// Block copies and half-sample interpolation for motion compensation.
//
//   kernel(dst, src, stride, h)
//
// predicts a block of h rows (an even number) from the reference picture; src is its top left sample there. Both have
// the same stride; dst and the stride are multiples of 4. Up to 3 bytes left and 11 bytes right of the samples that the
// position needs are read as well.

constexpr unsigned MC_AVG = 1;          // the average of the prediction and the block that is there, rounded up
constexpr unsigned MC_ROUND = 2;        // half samples are rounded up, otherwise down
constexpr unsigned MC_EXACT_XY = 4;     // without NEON: one rounding for samples between four others, otherwise two
constexpr unsigned MC_SRC_ALIGNED = 8;  // src and stride are multiples of 16

struct McompContext {
  unsigned flags;
  int width;  // 16, 8 or 4
  int mode;   // bit 0: half a sample to the right; bit 1: half a sample down

  bool has(unsigned flag) const { return flags & flag; }
  bool between_columns() const { return mode & 1; }
  bool between_rows() const { return mode & 2; }
};

class CodeMcomp : public CodeCompiler {
 public:
  static void mcomp_gen(CodeContext*, unsigned flags, int width, int mode);

  // The same as part of a larger kernel; changes all four registers.
  static void do_mcomp(const McompContext& block, code_reg dst, code_reg src, code_reg stride, code_reg h);
};
