#pragma once

#include <stdint.h>

#include "mobiletv/codegen/code_compiler.h"

// Inverse 8x8 DCTs for MPEG-2, MPEG-4 and JPEG, each accurate to one unit.
//
//   uint8_t permutation[64];
//   kernel.code_build(code_build_idct(permutation, 0), IDCT_PUT, 0);
//   block[permutation[8 * v + u]] = coefficient;  // of vertical frequency v and horizontal frequency u
//   rows |= 1 << (permutation[8 * v + u] >> 3);
//   kernel.run(dest, stride, block, rows);
//
// dest: the first of 8 rows of 8 samples, `stride` bytes apart; both multiples of 4 unless the picture is reduced.
// block: 64 coefficients of 16 bits at a multiple of 16. The kernel leaves them all zero.
// rows: bit r is set when stored row r may hold anything but zeros. Kernels may skip the others.

enum IdctMode { IDCT_PUT, IDCT_ADD };  // the samples are stored, or added to those in place; both clamp to 0..255

// The parameters of every generator: an IdctMode and the reduction.
using IdctGenerator = CodeCompiler::Generator<int, int>;

// The best generator for this processor; sets the places of the coefficients that its kernels expect. With a reduction
// of 1, 2 or 3, kernels make 4x4, 2x2 or 1 sample of the lowest frequencies: a picture of half the size and so on.
IdctGenerator code_build_idct(uint8_t (&permutation)[64], int reduction);

// For processors without NEON.
class CodeIdctC {
 public:
  static IdctGenerator build_idct(uint8_t (&permutation)[64]);
  static void do_idct(CodeContext*, int mode, int);

 private:
  static void do_idct_arm6(int mode);
};

class CodeIdctNeon {
 public:
  static IdctGenerator build_idct(uint8_t (&permutation)[64]);
  static void idct_gen_neon(CodeContext*, int mode, int);
};

// For reductions of 1, 2 and 3.
class CodeIdctLowres {
 public:
  static IdctGenerator build_idct(uint8_t (&permutation)[64], int reduction);
  static void idct_gen_lowres(CodeContext*, int mode, int reduction);
};
