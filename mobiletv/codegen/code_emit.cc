#include "mobiletv/codegen/code_emit.h"

#include <stdlib.h>

#include <initializer_list>

#include "mobiletv/base/algorithm_builder.h"
#include "mobiletv/codegen/cpu_caps.h"

using namespace arm;

void code_ldr_size(code_reg d, code_reg base, int offset, int size, bool register_offset) {
  const int bytes = abs(size);
  const code_source place = register_offset ? code_source(code_reg{offset}) : code_source(offset);
  CodeInst& load = bytes == 1   ? (size < 0 ? ldrsb(d, base, place) : ldrb(d, base, place))
                   : bytes <= 3 ? (size < 0 ? ldrsh(d, base, place) : ldrh(d, base, place))
                                : ldr(d, base, place);
  if (bytes == 3 || bytes == 5) load.unaligned();
}

void code_str8x4(code_reg a, code_reg b, code_reg c, code_reg d, code_reg base, int offset, int step, int alignment) {
  if (step == 1 && alignment % 4 == 0) {
    add(a, a, c).lsl(16);
    add(b, b, d).lsl(16);
    add(a, a, b).lsl(8);
    str(a, base, offset);
    return;
  }
  for (code_reg byte : {a, b, c, d}) {
    strb(byte, base, offset);
    offset += step;
  }
}

void code_clip_table(code_reg table) {
  if (!(code_cpu_caps & CPU_ARMV6)) address(table, algorithm_builder.clip_table());
}

void code_clipu8(code_reg table, code_reg d, code_reg s, int shift) {
  if (code_cpu_caps & CPU_ARMV6) {
    usat(d, 8, s, shift);
  } else if (shift < 0) {
    ldrb(d, table, s).asr(-shift);
  } else {
    ldrb(d, table, s).lsl(shift);
  }
}

void code_abs(code_reg x) {
  test(x);
  neg(x, x).when(MI);
}

void code_clip_abs(code_reg x, code_reg m) {
  cmp(x, m);
  mov(x, m).when(GT);
  cmn(x, m);
  neg(x, m).when(LT);
}

void code_swap(code_reg a, code_reg b) {
  code_var<0> t;
  mov(t, a);
  mov(a, b);
  mov(b, t);
}

void code_split(code_reg a, code_reg b) {
  code_var<0> sum;
  add(sum, a, b);
  sub(b, a, b);
  mov(a, sum);
}

void code_split(code_quad a, code_quad b) {
  code_m128 difference;
  vqsub(S16, difference, a, b);
  vqadd(S16, a, a, b);
  vmov(b, difference);
}

void code_avg32(code_reg a, code_reg b, code_reg ones, bool round) {
  code_var<0> t;
  eor(t, a, b);
  bic(t, t, ones);
  if (round) {
    orr(a, a, b);
    sub(a, a, t).lsr(1);
  } else {
    and_(a, a, b);
    add(a, a, t).lsr(1);
  }
}

void code_mask_select(code_quad d, code_quad a, code_quad b, code_quad mask) {
  code_m128 difference;
  veor(difference, a, b);
  vand(difference, difference, mask);
  veor(d, a, difference);
}

namespace {

// Exchanges the elements of rows `distance` apart that a transposition exchanges.
void transpose_step(NeonInteger size, const code_quad (&rows)[8], int distance) {
  for (int i = 0; i < 8; ++i) {
    if (!(i & distance)) vtrn(size, rows[i], rows[i + distance]);
  }
}

}  // namespace

void code_transpose_8x8(const code_quad (&rows)[8]) {
  transpose_step(I32, rows, 4);
  transpose_step(I16, rows, 2);
  transpose_step(I8, rows, 1);
}

void code_transpose_16x8(const code_quad (&rows)[8]) {
  for (int i = 0; i < 4; ++i) vswp(rows[i].high(), rows[i + 4].low());
  transpose_step(I32, rows, 2);
  transpose_step(I16, rows, 1);
}
