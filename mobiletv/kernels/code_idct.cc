// The inverse DCT on core registers, for processors before ARMv6.
//
// The first pass works on the stored rows, in place. Its results are 16-bit numbers with 3 fractional bits. It sums two
// at once, in the halves of a word, where a carry from the low half spoils the high one by one at most. The second pass
// makes a row of samples of each stored column.

#include "mobiletv/kernels/code_idct.h"

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

void code_build_idct(IdctKernel& kernel, uint8_t (&permutation)[64], IdctMode mode, int reduction) {
  const IdctGenerator generator = reduction > 0              ? CodeIdctLowres::build_idct(permutation, reduction)
                                  : code_cpu_caps & CPU_NEON ? CodeIdctNeon::build_idct(permutation)
                                                             : CodeIdctC::build_idct(permutation);
  kernel.code_build(generator, mode, reduction);
}

namespace {

// The frequencies in the order in which rows and columns are stored.
constexpr int idct_perm_c[8] = {0, 4, 2, 6, 1, 7, 5, 3};

constexpr int kHalfRoot = 46341;  // sqrt(1 / 2) * 2^16

// Sine and cosine of an angle, divided by sqrt(2), with 20 fractional bits.
struct Angle {
  int s, c;
};
constexpr Angle kAngles[3] = {{144651, 727208}, {616497, 411930}, {283743, 685015}};  // pi/16, 5 pi/16, pi/8

// The odd frequencies, rotated, become their share of each sample.
void combine_odd(code_reg x1, code_reg x7, code_reg x5, code_reg x3) {
  code_split(x1, x5);
  code_split(x7, x3);
  code_split(x5, x3);
}

// Times sqrt(1 / 2), less the lowest bits.
void scale_down(code_reg x) {
  asr(x, x, 16);
  mul(x, x, kHalfRoot);
}

// The words (x2, x6), (x1, x7) and (x5, x3) of the row, transformed; the first-named in the low half.
void transform_words(code_reg block, code_reg w26, code_reg w17, code_reg w53) {
  code_var<0> x1, x7, x5, x3, x2, x6;
  ldrsh(x1, block, 8);
  ldrsh(x7, block, 10);
  idct_bf(x1, x7, kAngles[0].s, kAngles[0].c);
  ldrsh(x5, block, 12);
  ldrsh(x3, block, 14);
  idct_bf(x5, x3, kAngles[1].s, kAngles[1].c);
  combine_odd(x1, x7, x5, x3);
  scale_down(x5);
  scale_down(x3);
  ldrsh(x2, block, 4);
  ldrsh(x6, block, 6);
  idct_bf(x2, x6, kAngles[2].s, kAngles[2].c);
  const auto pack = [](code_reg d, code_reg low, code_reg high) {
    lsr(high, high, 16);
    lsr(low, low, 16);
    orr(d, low, high).lsl(16);
  };
  pack(w17, x7, x3);
  pack(w53, x1, x5);
  pack(w26, x2, x6);
}

// The same with multiplies of 32 by 16 bits.
void transform_words_v5(code_reg block, code_reg w26, code_reg w17, code_reg w53) {
  const auto bf_row = [](code_reg a, code_reg b, code_reg pair, Angle angle) {
    code_var<0> t, k;
    add(t, pair, pair).asr(16);
    mov(k, angle.s);
    smulwb(t, k, t);
    mov(k, angle.c - angle.s);
    smlawb(a, k, pair, t);
    mov(k, -(angle.c + angle.s));
    smlawt(b, k, pair, t);
  };
  code_var<0> x1, x7, x5, x3, x2, x6, pair, root;
  ldr(pair, block, 8);
  bf_row(x1, x7, pair, kAngles[0]);
  ldr(pair, block, 12);
  bf_row(x5, x3, pair, kAngles[1]);
  combine_odd(x1, x7, x5, x3);
  mov(root, kHalfRoot);
  smulwb(x5, root, x5);
  smulwb(x3, root, x3);
  ldr(pair, block, 4);
  bf_row(x2, x6, pair, kAngles[2]);
  add(w17, x7, x3).lsl(16);
  add(w53, x1, x5).lsl(16);
  add(w26, x2, x6).lsl(16);
}

// Stores a transformed row of 16-bit results. p[0] holds the sums of its frequencies 0 and 4 (difference in the low
// half), p[3] the rotated 2 and 6, p[1] and p[2] the odd ones' share of samples 2 and 3, and 1 and 0. Overwrites them.
void store_row(const code_reg (&p)[4], code_reg block) {
  code_var<0> t[2];
  sub(t[0], p[0], p[3]).ror(16);
  add(p[0], p[0], p[3]).ror(16);
  sub(t[1], p[0], p[2]).ror(16);
  add(p[0], p[2], p[0]).ror(16);
  rsb(p[2], p[1], t[0]).ror(16);
  add(p[3], t[0], p[1]).ror(16);
  str(p[0], block);
  str(p[3], block, 4);
  str(p[2], block, 8);
  str(t[1], block, 12);
}

void transform_row(code_reg block) {
  code_var<0> p[4], t;
  (code_cpu_caps & CPU_ARMV5TE ? transform_words_v5 : transform_words)(block, p[3], p[1], p[2]);
  // 8 (x0 + x4) in the high half and 8 (x0 - x4) in the low one.
  ldr(p[0], block);
  lsl(p[0], p[0], 3);
  bic(p[0], p[0], 0x70000);
  sub(t, p[0], p[0]).asr(16);
  add(p[0], t, p[0]).lsl(16);
  store_row({p[0], p[1], p[2], p[3]}, block);
}

void transform_column(code_reg dest, code_reg block, code_reg clip, int mode) {
  code_var<0> v[8];
  const code_reg x[8] = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]};
  const auto rotate = [&](int a, int b, Angle angle) { idct_bf(x[a], x[b], (angle.s + 16) >> 5, (angle.c + 16) >> 5); };
  for (int i = 0; i < 8; ++i) ldrsh(x[idct_perm_c[i]], block, 16 * i);
  rotate(1, 7, kAngles[0]);
  rotate(5, 3, kAngles[1]);
  combine_odd(x[1], x[7], x[5], x[3]);
  scale_down(x[5]);
  scale_down(x[3]);
  rotate(2, 6, kAngles[2]);
  lsl(x[0], x[0], 14);
  lsl(x[4], x[4], 14);
  idct_split8(x);
  // The shifted results are less than 2048 apart from 0, which stays within the tables around the clip table.
  code_var<0> sample;
  for (int i = 0; i < 8; ++i) {
    const code_reg result = x[kIdctOutput8[i]];
    if (mode == IDCT_ADD) {
      ldrb(sample, dest, i);
      add(result, sample, result).asr(20);
    }
    code_clipu8(clip, result, result, mode == IDCT_ADD ? 0 : -20);
    strb(result, dest, i);
  }
}

}  // namespace

IdctGenerator CodeIdctC::build_idct(uint8_t (&permutation)[64]) {
  for (int i = 0; i < 64; ++i) permutation[8 * idct_perm_c[i & 7] + idct_perm_c[i >> 3]] = i;
  return do_idct;
}

void CodeIdctC::do_idct(CodeContext*, int mode, int) {
  if (code_cpu_caps & CPU_ARMV6) return do_idct_arm6(mode);
  code_var<0> dest, stride, block, rows, clip, t;
  code_distinct_pointers();

  ldrh(t, block);
  add(t, t, 4);  // for rounding
  strh(t, block);
  // Row 7 first; the last row of the mask, row 0, is always transformed.
  orr(rows, rows, 1);
  lsl(rows, rows, 24);
  add(block, block, 16 * 8);
  CodeInst& next_row = label();
  sub(block, block, 16);
  test(rows);
  CodeInst& skip = branch().when(PL);
  transform_row(block);
  land(skip);
  lsl(rows, rows, 1).s();
  branch(next_row).when(NE);

  code_clip_table(clip);
  CodeInst& next_column = label();
  transform_column(dest, block, clip, mode);
  add(dest, dest, stride);
  add(block, block, 2);
  tst(block, 15);
  branch(next_column).when(NE);
  sub(block, block, 16);
  code_zero_block(block, 128);
}
