#include "mobiletv/kernels/code_idct_264.h"

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

namespace {

// Core and NEON registers go through the same steps: `plus` makes a + (b >> shift), `minus` a - (b >> shift).
struct Core {
  using Register = code_reg;
  using Variable = code_var<0>;
  static void plus(code_reg d, code_reg a, code_reg b, int shift = 0) { add(d, a, b).asr(shift); }
  static void minus(code_reg d, code_reg a, code_reg b, int shift = 0) { sub(d, a, b).asr(shift); }
};

struct Neon {
  using Register = code_quad;
  using Variable = code_m128;
  static void plus(code_quad d, code_quad a, code_quad b) { vadd(I16, d, a, b); }
  static void minus(code_quad d, code_quad a, code_quad b) { vsub(I16, d, a, b); }
  static void plus(code_quad d, code_quad a, code_quad b, int shift) {
    code_m128 t;
    vshr(S16, t, b, shift);
    vadd(I16, d, a, t);
  }
  static void minus(code_quad d, code_quad a, code_quad b, int shift) {
    code_m128 t;
    vshr(S16, t, b, shift);
    vsub(I16, d, a, t);
  }
};

template <typename Unit>
void transform4(const typename Unit::Register (&x)[8]) {
  typename Unit::Variable g, h;
  Unit::minus(g, x[3], x[1], 1);
  Unit::plus(h, x[1], x[3], 1);
  code_split(x[0], x[2]);
  Unit::minus(x[3], x[0], h);
  Unit::plus(x[0], x[0], h);
  Unit::minus(x[1], x[2], g);
  Unit::plus(x[2], x[2], g);
}

template <typename Unit>
void transform8(const typename Unit::Register (&x)[8]) {
  using Register = typename Unit::Register;
  typename Unit::Variable a[8], b[8];
  Unit::plus(a[0], x[0], x[4]);
  Unit::minus(a[4], x[0], x[4]);
  Unit::minus(a[2], x[6], x[2], 1);
  Unit::plus(a[6], x[2], x[6], 1);
  Unit::plus(b[0], a[0], a[6]);
  Unit::minus(b[2], a[4], a[2]);
  Unit::plus(b[4], a[4], a[2]);
  Unit::minus(b[6], a[0], a[6]);

  // One and a half times a frequency, added or subtracted.
  const auto plus_more = [](Register d, Register s) { Unit::plus(d, d, s), Unit::plus(d, d, s, 1); };
  const auto minus_more = [](Register d, Register s) { Unit::minus(d, d, s), Unit::minus(d, d, s, 1); };
  Unit::minus(a[1], x[5], x[3]);
  minus_more(a[1], x[7]);
  Unit::plus(a[3], x[1], x[7]);
  minus_more(a[3], x[3]);
  Unit::minus(a[5], x[7], x[1]);
  plus_more(a[5], x[5]);
  Unit::plus(a[7], x[3], x[5]);
  plus_more(a[7], x[1]);
  Unit::plus(b[1], a[1], a[7], 2);
  Unit::minus(b[7], a[7], a[1], 2);
  Unit::plus(b[3], a[3], a[5], 2);
  Unit::minus(b[5], a[5], a[3], 2);

  Unit::plus(x[0], b[0], b[7]);
  Unit::minus(x[1], b[2], b[5]);
  Unit::plus(x[2], b[4], b[3]);
  Unit::plus(x[3], b[6], b[1]);
  Unit::minus(x[4], b[6], b[1]);
  Unit::minus(x[5], b[4], b[3]);
  Unit::plus(x[6], b[2], b[5]);
  Unit::minus(x[7], b[0], b[7]);
}

template <typename Unit>
void transform(const typename Unit::Register (&x)[8], int size) {
  size == 4 ? transform4<Unit>(x) : transform8<Unit>(x);
}

void transpose(const code_quad (&x)[8], int size) {
  if (size == 8) return code_transpose_16x8(x);
  vtrn(I16, x[0], x[1]);
  vtrn(I16, x[2], x[3]);
  vtrn(I32, x[0], x[2]);
  vtrn(I32, x[1], x[3]);
}

}  // namespace

void CodeIdct264C::do_idct(CodeContext*, int size, int) {
  code_var<0> dest, block, stride, count, sample, v[8];
  code_distinct_pointers();
  const code_reg x[8] = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]};

  ldrsh(x[0], block);
  add(x[0], x[0], 32);  // for rounding
  strh(x[0], block);
  mov(count, size);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < size; ++i) ldrsh(x[i], block, 2 * size * i);
    transform<Core>(x, size);
    for (int i = 0; i < size; ++i) strh(x[i], block, 2 * size * i);
    add(block, block, 2);
  });
  sub(block, block, 2 * size);
  // What was a row of the block is a column of the picture.
  mov(count, size);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < size; ++i) ldrsh(x[i], block, 2 * i);
    transform<Core>(x, size);
    mov(sample, dest);
    for (int i = 0; i < size; ++i) {
      code_put_sample(x[i], 6, sample, 0, IDCT_ADD);
      add(sample, sample, stride);
    }
    add(dest, dest, 1);
    add(block, block, 2 * size);
  });
  const int bytes = 2 * size * size;
  sub(block, block, bytes);
  code_zero_block(block, bytes);
}

void CodeIdct264Sse2::do_idct(CodeContext*, int size, int) {
  code_var<0> dest, block, stride, source, next;
  code_m128 q[8];
  code_distinct_pointers();
  // Rows of 8 fill a register, rows of 4 half of one.
  const int rows = 8 / size, quads = size / rows;
  code_quad x[8] = {};
  for (int i = 0; i < size; ++i) x[i] = size == 8 ? code_quad(q[i]) : i % 2 ? q[i / 2].high() : q[i / 2].low();

  mov(source, block);
  for (int i = 0; i < quads; ++i) {
    vld(q[i], source);
    add(source, source, 16);
  }
  transform<Neon>(x, size);
  transpose(x, size);
  transform<Neon>(x, size);
  for (int i = 0; i < quads; ++i) {
    code_m128 samples;
    if (size == 8) {
      vld64(samples, dest);
    } else {
      add(next, dest, stride);
      vld32(samples, dest);
      vld32(samples.lane32(1), next);
    }
    vshll(U8, samples, samples, 6);
    vqadd(S16, samples, samples, q[i]);
    vqrshrun(S16, samples, samples, 6);
    if (size == 8) {
      vst64(samples, dest);
      add(dest, dest, stride);
    } else {
      vst32(samples, dest);
      vst32(samples.lane32(1), next);
      add(dest, next, stride);
    }
  }
  code_zero_block(block, 2 * size * size);
}

void code_build_idct_264(Idct264Kernel& kernel, int size) {
  kernel.code_build(code_cpu_caps & CPU_NEON ? CodeIdct264Sse2::do_idct : CodeIdct264C::do_idct, size, 0);
}
