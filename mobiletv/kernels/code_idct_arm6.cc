// The inverse DCT with the ARMv6 instructions for two 16-bit numbers in a word. (a, b) is a word with a in its low
// half. Both passes are written out in full, so that empty rows cost two instructions.
//
// Everything that leaves 16 bits saturates: what comes from damaged pictures is too much anyway, but white stays white.

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

namespace {

// sqrt(2) * cos(k * pi / 16) as pairs for the frequencies (1, 7), (5, 3) and (2, 6).
constexpr int pair(int low, int high) { return high << 16 | low; }
constexpr int kRowFactors[3] = {pair(565, 2841), pair(2408, 1609), pair(1108, 2676)};          // 11 fractional bits
constexpr int kColumnFactors[3] = {pair(4520, 22725), pair(19266, 12873), pair(8867, 21407)};  // 14 fractional bits

// sum = c * x + s * y and difference = s * x - c * y of the word (x, y), with the factors (s, c).
void rotate(code_reg sum, code_reg difference, code_reg word, int factors) {
  code_var<0> k;
  mov(k, factors);
  smusd(difference, word, k);
  smuadx(sum, word, k);
}

// d = (low >> low_shift, high >> high_shift). Overwrites both.
void pack(code_reg d, code_reg low, code_reg high, int low_shift, int high_shift) {
  ssat(low, 16, low, -low_shift);
  ssat(high, 16, high, -high_shift);
  pkhbt(d, low, high, 16);
}

// Where the first pass leaves a row's results, in their order: the word of the row, and whether it is the upper half.
struct Place {
  int word;
  bool high;
};
constexpr Place kPlaces[8] = {{0, true}, {3, false}, {1, false}, {2, true},
                              {3, true}, {0, false}, {2, false}, {1, true}};

// Results have 3 fractional bits. `root`: sqrt(1 / 2) * 2^31.
void transform_row(code_reg block, int row, code_reg root) {
  code_var<0> even, a, b, c, d, t;
  ldr(t, block, 16 * row + 8);
  rotate(c, a, t, kRowFactors[0]);
  ldr(t, block, 16 * row + 12);
  rotate(d, b, t, kRowFactors[1]);
  code_split(a, b);
  code_split(c, d);
  mulh(b, b, root);  // halves them, too
  mulh(d, d, root);
  code_split(d, b);
  pack(c, c, b, 8, 7);  // the odd frequencies' share of results 0 and 2
  pack(d, a, d, 8, 7);  // and of 3 and 1
  ldr(t, block, 16 * row + 4);
  rotate(b, a, t, kRowFactors[2]);
  pack(a, b, a, 8, 8);

  ldr(even, block, 16 * row);
  if (row == 0) {
    mov(t, 4);  // for rounding
    sqadd16(even, even, t);
  }
  for (int i = 0; i < 3; ++i) sqadd16(even, even, even);
  sqaddsub(even, even, even);
  sqaddsub(b, even, a);
  sqsubadd(even, even, a);
  sqaddsub(t, b, c);
  str(t, block, 16 * row);
  sqsubadd(t, b, c);
  str(t, block, 16 * row + 4);
  sqaddsub(t, even, d);
  str(t, block, 16 * row + 8);
  sqsubadd(t, even, d);
  str(t, block, 16 * row + 12);
}

// (a, b) = (a + b, a - b) in each half.
void split16(code_reg a, code_reg b) {
  code_var<0> sum;
  sqadd16(sum, a, b);
  sqsub16(b, a, b);
  mov(a, sum);
}

// The words (x0, x4), (x2, x6), (x1, x7) and (x5, x3) of a column become the samples (2, 0), (1, 3), (6, 4) and (5, 7),
// with 4 fractional bits. `root`: sqrt(1 / 2) * 2^16.
void transform_column(const code_reg (&words)[4], code_reg root, code_reg zero) {
  const auto [w04, w26, w17, w53] = words;
  code_var<0> a, b, c, d, even;
  rotate(c, a, w17, kColumnFactors[0]);
  rotate(d, b, w53, kColumnFactors[1]);
  code_split(a, b);
  code_split(c, d);
  smulwt(b, root, b);
  smulwt(d, root, d);
  split16(d, b);
  pkhbt(b, b, c);
  pkhbt(d, d, a);
  rotate(c, a, w26, kColumnFactors[2]);
  pkhtb(a, a, c, 16);
  shaddsub(even, w04, w04);
  shadd16(even, even, zero);
  sqaddsub(c, even, a);
  sqsubadd(a, even, a);
  sqadd16(w04, c, b);
  sqsub16(w53, c, b);
  sqadd16(w26, a, d);
  sqsub16(w17, a, d);
}

// Stores the samples (2, 0) and (1, 3), or adds them to those in place. The mask has the bits of whole samples.
void output(code_reg dest, int offset, code_reg s20, code_reg s13, int mode, code_reg mask) {
  if (mode == IDCT_ADD) {
    code_var<0> old, part;
    ldr(old, dest, offset);
    and_(part, mask, old).ror(12);
    sqadd16(s20, s20, part);
    and_(part, mask, old).lsr(4);
    sqadd16(s13, s13, part);
  }
  usat16(s20, 12, s20);
  usat16(s13, 12, s13);
  and_(s20, s20, mask);
  and_(s13, s13, mask);
  lsl(s13, s13, 4);
  orr(s13, s13, s20).ror(20);
  str(s13, dest, offset);
}

}  // namespace

void CodeIdctC::do_idct_arm6(int mode) {
  code_var<0> dest, stride, block, rows, root, mask, zero;
  code_distinct_pointers();
  mov(root, 0x5A82799A);
  transform_row(block, 0, root);
  for (int row = 1; row < 8; ++row) {
    tst(rows, 1 << row);
    CodeInst& skip = branch().when(EQ);
    transform_row(block, row, root);
    land(skip);
  }

  mov(root, 46341);
  mov(mask, 0x0FF00FF0);
  mov(zero, 0);
  for (int column = 0; column < 8; ++column) {
    code_var<0> v[4];
    const code_reg words[4] = {v[0], v[1], v[2], v[3]};
    for (int i = 0; i < 4; ++i) {
      code_var<0> next;
      const auto [word, high] = kPlaces[column];
      const int offset = 32 * i + 4 * word;
      ldr(words[i], block, offset);
      ldr(next, block, offset + 16);
      high ? pkhtb(words[i], next, words[i], 16) : pkhbt(words[i], words[i], next, 16);
    }
    transform_column(words, root, zero);
    output(dest, 0, words[0], words[1], mode, mask);
    output(dest, 4, words[2], words[3], mode, mask);
    add(dest, dest, stride);
  }
  code_zero_block(block, 128);
}
