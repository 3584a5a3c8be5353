// The inverse DCT with NEON, eight rows or columns at once in 16-bit elements.
//
// Residuals of 512 reach the limits of 16 bits, so nothing is added before it is scaled down, and sums saturate.

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

namespace {

// Sine and cosine of pi/16, 5 pi/16 and pi/8, divided by sqrt(2), and sqrt(1 / 2); 15 fractional bits.
constexpr int16_t idct_wnd[8] = {4520, 22725, 19266, 12873, 8867, 21407, 23170};

// (a, b) = (c * a + s * b, s * a - c * b) with the factors s and c from i on.
void idct_bf_neon(code_quad factors, code_quad a, code_quad b, int i) {
  code_m128 sa, cb;
  vqrdmulh16(sa, a, factors, i);
  vqrdmulh16(cb, b, factors, i + 1);
  vqrdmulh16(a, a, factors, i + 1);
  vqrdmulh16(b, b, factors, i);
  vadd(I16, a, a, b);
  vsub(I16, b, sa, cb);
}

// One pass. Frequencies 0 and 4 have one fractional bit less than the others, or lose it here.
void idct_pass(code_quad factors, const code_quad (&x)[8], bool halve) {
  idct_bf_neon(factors, x[1], x[7], 0);
  idct_bf_neon(factors, x[5], x[3], 2);
  code_split(x[1], x[5]);
  code_split(x[7], x[3]);
  vqrdmulh16(x[5], x[5], factors, 6);
  vqrdmulh16(x[3], x[3], factors, 6);
  code_split(x[5], x[3]);
  idct_bf_neon(factors, x[2], x[6], 4);
  if (halve) {
    vshr(S16, x[0], x[0], 1);
    vshr(S16, x[4], x[4], 1);
  }
  idct_split8(x);
}

}  // namespace

IdctGenerator CodeIdctNeon::build_idct(uint8_t (&permutation)[64]) {
  for (int i = 0; i < 64; ++i) permutation[8 * (i & 7) + (i >> 3)] = i;
  return idct_gen_neon;
}

void CodeIdctNeon::idct_gen_neon(CodeContext*, int mode, int) {
  code_var<0> dest, stride, block, rows, source;
  code_m128 factors, v[8];
  code_distinct_pointers();
  address(source, code_data(idct_wnd, sizeof idct_wnd, 16));
  vld(factors, source);

  const code_quad x[8] = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]};
  mov(source, block);
  for (int i = 0; i < 8; ++i) {
    vld(x[i], source);
    add(source, source, 16);
    vqshl(S16, x[i], x[i], i % 4 ? 4 : 3);
  }
  idct_pass(factors, x, false);
  code_quad y[8] = {};
  for (int i = 0; i < 8; ++i) y[i] = x[kIdctOutput8[i]];
  code_transpose_16x8(y);
  idct_pass(factors, y, true);

  for (int i = 0; i < 8; ++i) {
    const code_quad row = y[kIdctOutput8[i]];
    if (mode == IDCT_ADD) {
      code_m128 old;
      vld64(old, dest);
      vshll(U8, old, old, 5);
      vqadd(S16, row, row, old);
    }
    vqrshrun(S16, row, row, 5);
    vst64(row, dest);
    add(dest, dest, stride);
  }
  code_zero_block(block, 128);
}
