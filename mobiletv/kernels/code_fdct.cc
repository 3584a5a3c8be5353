#include "mobiletv/kernels/code_fdct.h"

#include "mobiletv/codegen/code_emit.h"

using namespace arm;

namespace {

constexpr int kOutput[8] = {0, 7, 3, 4, 1, 5, 2, 6};  // where fdct_pass_c leaves each frequency

// x = x * factor / 256
void scale(code_reg x, int factor) {
  mul(x, x, factor);
  asr(x, x, 8);
}

// Eight samples become frequencies. The factors are 256 times cos(pi / 4), sin(pi / 8), and cos(pi / 8) less and plus
// sin(pi / 8).
void fdct_pass_c(const code_reg (&x)[8]) {
  for (int i = 0; i < 4; ++i) code_split(x[i], x[7 - i]);

  code_split(x[0], x[3]);
  code_split(x[1], x[2]);
  code_split(x[0], x[1]);
  add(x[2], x[2], x[3]);
  scale(x[2], 181);
  code_split(x[3], x[2]);

  code_var<0> t;
  for (int i = 4; i < 7; ++i) add(x[i], x[i], x[i + 1]);
  sub(t, x[4], x[6]);
  scale(t, 98);
  scale(x[4], 139);
  add(x[4], x[4], t);
  scale(x[6], 334);
  add(x[6], x[6], t);
  scale(x[5], 181);
  code_split(x[7], x[5]);
  code_split(x[5], x[4]);
  code_split(x[7], x[6]);
}

}  // namespace

void CodeFdct::fdct_gen(CodeContext*, int) {
  code_var<0> coefficients, samples, stride, count, v[8];
  code_distinct_pointers();
  const code_reg x[8] = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]};
  mov(count, 8);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < 8; ++i) ldrb(x[i], samples, i);
    fdct_pass_c(x);
    for (int i = 0; i < 8; ++i) strh(x[kOutput[i]], coefficients, 2 * i);
    add(samples, samples, stride);
    add(coefficients, coefficients, 16);
  });
  sub(coefficients, coefficients, 128);
  mov(count, 8);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < 8; ++i) ldrsh(x[i], coefficients, 16 * i);
    fdct_pass_c(x);
    for (int i = 0; i < 8; ++i) strh(x[kOutput[i]], coefficients, 16 * i);
    add(coefficients, coefficients, 2);
  });
}

void code_build_fdct(FdctKernel& kernel) { kernel.code_build(CodeFdct::fdct_gen, 1); }
