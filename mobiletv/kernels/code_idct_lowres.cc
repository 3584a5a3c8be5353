// The inverse DCT of the 4x4, 2x2 or 1 lowest frequencies of an 8x8 block, for pictures of reduced size.

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

namespace {

// Four frequencies become samples with 13 more fractional bits, in the order of kIdctOutput4.
void transform4(const code_reg (&x)[4]) {
  idct_bf(x[1], x[3], 4433, 10703);  // sine and cosine of pi / 8, times sqrt(2)
  lsl(x[0], x[0], 13);
  lsl(x[2], x[2], 13);
  idct_split4(x);
}

void do_4x4(code_reg dest, code_reg stride, code_reg block, int mode) {
  code_var<0> x[16];
  for (int i = 0; i < 16; ++i) ldrsh(x[i], block, 2 * i);
  add(x[0], x[0], 4);  // for rounding
  for (int u = 0; u < 4; ++u) {
    const code_reg column[4] = {x[u], x[4 + u], x[8 + u], x[12 + u]};
    transform4(column);
    for (code_reg value : column) asr(value, value, 11);
  }
  for (int y : kIdctOutput4) {
    const code_reg row[4] = {x[4 * y], x[4 * y + 1], x[4 * y + 2], x[4 * y + 3]};
    transform4(row);
    for (int i = 0; i < 4; ++i) code_put_sample(row[kIdctOutput4[i]], 18, dest, i, mode);
    add(dest, dest, stride);
  }
}

void do_2x2(code_reg dest, code_reg stride, code_reg block, int mode) {
  code_var<0> a, b, c, d;
  ldrsh(a, block);
  ldrsh(b, block, 2);
  ldrsh(c, block, 4);
  ldrsh(d, block, 6);
  add(a, a, 4);
  code_split(a, c);
  code_split(b, d);
  code_split(a, b);
  code_split(c, d);
  code_put_sample(a, 3, dest, 0, mode);
  code_put_sample(b, 3, dest, 1, mode);
  add(dest, dest, stride);
  code_put_sample(c, 3, dest, 0, mode);
  code_put_sample(d, 3, dest, 1, mode);
}

}  // namespace

IdctGenerator CodeIdctLowres::build_idct(uint8_t (&permutation)[64], int reduction) {
  const int size = 8 >> reduction;
  int used = 0, unused = 63;
  for (int i = 0; i < 64; ++i) permutation[i] = i / 8 < size && i % 8 < size ? used++ : unused--;
  return idct_gen_lowres;
}

void CodeIdctLowres::idct_gen_lowres(CodeContext*, int mode, int reduction) {
  code_var<0> dest, stride, block;
  code_distinct_pointers();
  if (reduction == 1) {
    do_4x4(dest, stride, block, mode);
  } else if (reduction == 2) {
    do_2x2(dest, stride, block, mode);
  } else {
    code_var<0> x;
    ldrsh(x, block);
    add(x, x, 4);
    code_put_sample(x, 3, dest, 0, mode);
  }
  code_zero_block(block, 128);
}
