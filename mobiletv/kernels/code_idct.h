#pragma once

#include <stdint.h>

#include "mobiletv/codegen/code_compiler.h"

// Inverse 8x8 DCTs for MPEG-2, MPEG-4 and JPEG, each accurate to one unit.
//
//   IdctKernel put, add;
//   uint8_t permutation[64];
//   code_build_idct(put, permutation, IDCT_PUT);  // for intra blocks
//   code_build_idct(add, permutation, IDCT_ADD);  // for residuals; the permutation is the same
//
//   block[permutation[8 * v + u]] = coefficient;  // of vertical frequency v and horizontal frequency u
//   rows |= 1 << (permutation[8 * v + u] >> 3);
//   put(dest, stride, block, rows);
//
// dest: the first of 8 rows of 8 samples, `stride` bytes apart; both multiples of 4 unless the picture is reduced.
// block: 64 coefficients of 16 bits at a multiple of 16. The kernel leaves them all zero.
// rows: bit r is set when stored row r may hold anything but zeros. Kernels may skip the others.
//
// Decoders keep coefficients from -2048 to 2047, as the standards demand. Samples and residuals are accurate from -512
// to 511; those of sound MPEG streams lie within -384 and 383. What damaged streams have beyond that saturates, but can
// come out inverted on processors before ARMv6.
using IdctKernel = Kernel<void(uint8_t* dest, int stride, int16_t* block, uint32_t rows)>;

enum IdctMode { IDCT_PUT, IDCT_ADD };  // the samples are stored, or added to those in place; both clamp to 0..255

// Builds the kernel with the best generator for this processor, and sets the places of the coefficients that it
// expects. With a reduction of 1, 2 or 3 it makes 4x4, 2x2 or 1 sample of the lowest frequencies: a picture of half the
// size and so on.
void code_build_idct(IdctKernel& kernel, uint8_t (&permutation)[64], IdctMode mode, int reduction = 0);

// The parameters of every generator: an IdctMode and the reduction.
using IdctGenerator = CodeCompiler::Generator<int, int>;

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
