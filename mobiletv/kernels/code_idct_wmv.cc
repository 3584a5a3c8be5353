#include "mobiletv/kernels/code_idct_wmv.h"

#include <span>

#include "mobiletv/base/av_flags.h"
#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_steps.h"

using namespace arm;

namespace {

// idct_bf for 16-bit numbers and factors.
void rotate16(code_reg a, code_reg b, int s, int c, int rounding = 0) {
  if (!(code_cpu_caps & CPU_ARMV6)) return idct_bf(a, b, s, c, rounding);
  code_var<0> pair, factors;
  pkhbt(pair, a, b, 16);
  mov(factors, c << 16 | s);
  smuadx(a, pair, factors);
  smusd(b, pair, factors);
  if (!rounding) return;
  add(a, a, rounding);
  add(b, b, rounding);
}

// One pass over the block: of the rows or of the columns.
struct Pass {
  bool columns;
  bool wmv2;
  int size;  // points of the transform: 8 or 4

  // Fractional bits of its results.
  int shift() const { return !columns ? 8 : wmv2 && size == 8 ? 14 : 17; }
  std::span<const int> output() const { return size == 8 ? std::span<const int>(kIdctOutput8) : kIdctOutput4; }

  void transform(const code_reg (&x)[8]) const { size == 8 ? transform8(x) : transform4({x[0], x[1], x[2], x[3]}); }

 private:
  // With 2048 * sqrt(2) * cos(k * pi / 16).
  void transform8(const code_reg (&x)[8]) const {
    const int dropped = columns && wmv2 ? 3 : 0;  // fractional bits of the products
    const auto rotate = [&](int a, int b, int s, int c) {
      rotate16(x[a], x[b], s, c, 1 << dropped >> 1);
      if (!dropped) return;
      asr(x[a], x[a], dropped);
      asr(x[b], x[b], dropped);
    };
    rotate(1, 7, 565, 2841);
    rotate(5, 3, 2408, 1609);
    code_split(x[1], x[5]);
    code_split(x[7], x[3]);
    code_split(x[5], x[3]);
    for (int i : {5, 3}) {
      // Times sqrt(1 / 2). Where 32 bits are too few for the product, its rounding comes first.
      const bool large = columns && !wmv2;
      if (!large) mul(x[i], x[i], 181);
      add(x[i], x[i], 128);
      asr(x[i], x[i], 8);
      if (large) mul(x[i], x[i], 181);
    }
    rotate(2, 6, 1108, 2676);
    lsl(x[0], x[0], 11 - dropped);
    lsl(x[4], x[4], 11 - dropped);
    add(x[0], x[0], 1 << (shift() - 1));
    idct_split8(x);
  }

  // With 4096 * cos(k * pi / 8).
  void transform4(const code_reg (&x)[4]) const {
    rotate16(x[1], x[3], 1567, 3784);
    mul(x[0], x[0], 2896);
    mul(x[2], x[2], 2896);
    add(x[0], x[0], 1 << (shift() - 1));
    idct_split4(x);
  }
};

}  // namespace

void CodeIdctWmv::idct_gen(CodeContext*, int algorithm, int width, int height, int stride, int mode) {
  if (av_flags & AV_FLAG_NO_IDCT) return;
  code_var<0> dest, count, block, v[8];
  code_distinct_pointers();
  const code_reg x[8] = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7]};

  const Pass rows = {false, algorithm == IDCT_WMV2, width};
  mov(count, height);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < width; ++i) ldrsh(x[i], block, 2 * i);
    rows.transform(x);
    for (int i = 0; i < width; ++i) {
      const code_reg result = x[rows.output()[i]];
      asr(result, result, rows.shift());
      strh(result, block, 2 * i);
    }
    add(block, block, 16);
  });
  sub(block, block, 16 * height);

  const Pass columns = {true, algorithm == IDCT_WMV2, height};
  mov(count, width);
  repeat(count, 1, NE, [&] {
    for (int i = 0; i < height; ++i) ldrsh(x[i], block, 16 * i);
    columns.transform(x);
    for (int i = 0; i < height; ++i) {
      const code_reg result = x[columns.output()[i]];
      if (stride) {
        code_put_sample(result, columns.shift(), dest, i * stride, mode);
      } else {
        asr(result, result, columns.shift());
        strh(result, block, 16 * i);
      }
    }
    if (stride) add(dest, dest, 1);
    add(block, block, 2);
  });
  if (!stride) return;
  sub(block, block, 2 * width);
  if (width == 8) {
    code_zero_block(block, 16 * height);
    return;
  }
  code_var<0> zero;
  mov(zero, 0);
  for (int i = 0; i < height; ++i) {
    str(zero, block, 16 * i);
    str(zero, block, 16 * i + 4);
  }
}

void code_build_idct_wmv(IdctWmvKernel& kernel, IDCT_ALGO algorithm, int width, int height, int stride, IdctMode mode) {
  kernel.code_build(CodeIdctWmv::idct_gen, algorithm, width, height, stride, mode);
}
