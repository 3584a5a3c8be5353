#include "mobiletv/kernels/code_idct_steps.h"

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_idct.h"

using namespace arm;

void code_zero_block(code_reg base, int bytes) {
  if (code_cpu_caps & CPU_NEON) {
    code_m128 zero[2];
    for (const code_m128& z : zero) vzero(z);
    for (int i = 0; i < bytes; i += 32) {
      vst(zero[0], base);
      vst(zero[1], base, 16);
      add(base, base, 32);
    }
    return;
  }
  code_var<0> count, zero[8];
  for (const code_var<0>& z : zero) mov(z, 0);
  mov(count, bytes / 32);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < 8; ++i) str(zero[i], base, 4 * i);
    add(base, base, 32);
  });
}

void code_put_sample(code_reg s, int shift, code_reg dest, int offset, int mode) {
  if (mode == IDCT_ADD) {
    code_var<0> old;
    ldrb(old, dest, offset);
    add(s, old, s).asr(shift);
    shift = 0;
  }
  if (code_cpu_caps & CPU_ARMV6) {
    usat(s, 8, s, -shift);
  } else {
    code_var<0> excess;
    if (shift) asr(s, s, shift);
    rsb(excess, s, 255);
    bic(s, s, s).asr(31);
    orr(s, s, excess).asr(31);
  }
  strb(s, dest, offset);
}

void idct_bf(code_reg a, code_reg b, int s, int c, int rounding) {
  code_var<0> t, k;
  add(t, a, b);
  mul(t, t, s);
  if (rounding) add(t, t, rounding);
  mul(k, a, c - s);
  add(a, k, t);
  mul(k, b, -(c + s));
  add(b, k, t);
}

void idct_split4(const code_reg (&x)[4]) {
  code_split(x[0], x[2]);
  code_split(x[0], x[1]);
  code_split(x[2], x[3]);
}
