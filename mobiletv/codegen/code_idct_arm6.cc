// The inverse DCT with the ARMv6 instructions for two 16-bit numbers in a word. (a, b) is a word with a in its low
// half. Both passes are written out in full, so that empty rows cost two instructions.

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/code_idct.h"
#include "mobiletv/codegen/code_idct_steps.h"

using namespace arm;

namespace {

constexpr int kHalfRoot = 46341;  // sqrt(1 / 2) * 2^16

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

void transform_row(code_reg block, int row) {
  // Frequencies 0 and 4 leave with 3 fractional bits, the others with 4.
  const bool even = row < 2;
  const int shift = even ? 8 : 7;
  code_var<0> p[4], a, b, c, d, t;
  ldr(t, block, 16 * row + 8);
  rotate(c, a, t, kRowFactors[0]);
  ldr(t, block, 16 * row + 12);
  rotate(d, b, t, kRowFactors[1]);
  code_split(a, b);
  code_split(c, d);
  mov(t, even ? 181 : 362);
  mul(b, b, t);
  mul(d, d, t);
  code_split(d, b);
  pkhtb(p[1], b, a, shift);
  pkhtb(p[2], d, c, shift);
  ldr(t, block, 16 * row + 4);
  rotate(b, a, t, kRowFactors[2]);
  lsl(a, a, 16 - shift);
  pkhtb(p[3], a, b, shift);

  ldr(p[0], block, 16 * row);
  if (row == 0) add(p[0], p[0], 4);  // for rounding
  lsl(p[0], p[0], even ? 3 : 4);
  bic(p[0], p[0], even ? 0x70000 : 0xE0000);
  saddsub(p[0], p[0], p[0]);
  idct_store_row({p[0], p[1], p[2], p[3]}, block, 16 * row);
}

// The words (x0, x4), (x2, x6), (x1, x7) and (x5, x3) of a column become the samples (2, 0), (1, 3), (6, 4) and (5, 7),
// with 5 fractional bits.
void transform_column(const code_reg (&words)[4], code_reg root) {
  const auto [w04, w26, w17, w53] = words;
  code_var<0> a, b, c, d, even;
  rotate(c, a, w17, kColumnFactors[0]);
  rotate(d, b, w53, kColumnFactors[1]);
  code_split(a, b);
  code_split(c, d);
  smulwt(b, root, b);
  smulwt(d, root, d);
  code_split(d, b);
  pkhbt(b, b, c);
  pkhbt(d, d, a);
  rotate(c, a, w26, kColumnFactors[2]);
  pkhtb(a, a, c, 16);
  shaddsub(even, w04, w04);
  saddsub(c, even, a);
  ssubadd(a, even, a);
  sadd16(w04, c, b);
  ssub16(w53, c, b);
  sadd16(w26, a, d);
  ssub16(w17, a, d);
}

// Stores the samples (2, 0) and (1, 3), or adds them to those in place.
void output(code_reg dest, int offset, code_reg s20, code_reg s13, int mode, code_reg mask) {
  if (mode == IDCT_ADD) {
    code_var<0> old, part;
    ldr(old, dest, offset);
    uxtb16(part, old, 16);
    add(s20, s20, part).lsl(5);
    uxtb16(part, old, 8);
    add(s13, s13, part).lsl(5);
  }
  usat16(s20, 13, s20);
  usat16(s13, 13, s13);
  and_(s20, mask, s20).lsr(5);
  and_(s13, mask, s13).lsr(5);
  lsl(s13, s13, 8);
  orr(s13, s13, s20).ror(16);
  str(s13, dest, offset);
}

}  // namespace

void CodeIdctC::do_idct_arm6(int mode) {
  code_var<0> dest, stride, block, rows, root, mask;
  code_distinct_pointers();
  transform_row(block, 0);
  for (int row = 1; row < 8; ++row) {
    tst(rows, 1 << row);
    CodeInst& skip = branch().when(EQ);
    transform_row(block, row);
    land(skip);
  }

  mov(root, kHalfRoot);
  mov(mask, 0x00FF00FF);
  for (int column = 0; column < 8; ++column) {
    code_var<0> v[4];
    const code_reg words[4] = {v[0], v[1], v[2], v[3]};
    for (int i = 0; i < 4; ++i) {
      code_var<0> next;
      const int offset = 32 * i + 4 * (column / 2);
      ldr(words[i], block, offset);
      ldr(next, block, offset + 16);
      column % 2 ? pkhtb(words[i], next, words[i], 16) : pkhbt(words[i], words[i], next, 16);
    }
    transform_column(words, root);
    output(dest, 0, words[0], words[1], mode, mask);
    output(dest, 4, words[2], words[3], mode, mask);
    add(dest, dest, stride);
  }
  code_zero_block(block, 128);
}
