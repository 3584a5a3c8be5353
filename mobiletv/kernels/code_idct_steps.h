#pragma once

#include "mobiletv/codegen/code_emit.h"

// What the generators of inverse transforms share.

// Stores zeros over a multiple of 32 bytes. The base moves.
void code_zero_block(code_reg base, int bytes);

// Stores s >> shift as a sample at dest + offset, or adds it to the one in place, by IdctMode. Clamps to 0..255
// whatever s is, as coefficients come from outside. Overwrites s.
void code_put_sample(code_reg s, int shift, code_reg dest, int offset, int mode);

// Rotation with 3 multiplies: (a, b) = (c * a + s * b, s * a - c * b), both plus `rounding`.
void idct_bf(code_reg a, code_reg b, int s, int c, int rounding = 0);

// The last sums and differences of a transform of 8 or 4 points, whose odd frequencies are rotated. Frequencies come in
// their order in x; sample i leaves in x[kIdctOutput8[i]] or x[kIdctOutput4[i]].
constexpr int kIdctOutput8[8] = {0, 4, 6, 2, 7, 3, 5, 1}, kIdctOutput4[4] = {0, 2, 3, 1};

template <typename Register>
void idct_split8(const Register (&x)[8]) {
  code_split(x[0], x[4]);
  code_split(x[0], x[2]);
  code_split(x[4], x[6]);
  code_split(x[0], x[1]);
  code_split(x[4], x[5]);
  code_split(x[2], x[7]);
  code_split(x[6], x[3]);
}
void idct_split4(const code_reg (&x)[4]);
