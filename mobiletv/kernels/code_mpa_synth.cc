// First the subbands go through a 32-point DCT, whose results enter the history; then each sample is a sum of 16
// products of history and window.

#include "mobiletv/kernels/code_mpa_synth.h"

#include <algorithm>

#include "mobiletv/codegen/code_arm.h"
#include "mobiletv/codegen/cpu_caps.h"

using namespace arm;

namespace {

// 1 / (2 cos((2 i + 1) pi / n)) = factor * 2^shift / 2^32
struct Factor {
  int factor, shift;
};
constexpr Factor cos0[16] = {{1075036753, 1}, {1085490621, 1}, {1106914669, 1}, {1140405281, 1},  // n = 64
                             {1187781572, 1}, {1251843312, 1}, {1336817425, 1}, {1449139879, 1},
                             {1598879467, 1}, {1802489638, 1}, {2088574387, 1}, {1255676567, 2},
                             {1593609622, 2}, {1104762768, 3}, {1829445839, 3}, {1367679739, 5}};
constexpr Factor cos1[8] = {{1078937202, 1}, {1122057232, 1}, {1217503044, 1}, {1389039203, 1},  // n = 32
                            {1692549166, 1}, {1138893993, 2}, {1849463489, 2}, {1369329156, 4}};
constexpr Factor cos2[4] = {{1094777670, 1}, {1291378312, 1}, {1932684223, 1}, {1375954754, 3}};  // n = 16
constexpr Factor cos3[2] = {{1162209775, 1}, {1402911301, 2}};                                    // n = 8
constexpr Factor cos4 = {1518500250, 1};                                                          // n = 4

// The 32 subbands on their way through the DCT. The true value is that of the register shifted left by what `shifts_`
// says: multiplies leave shifts pending, and sums align them.
class Dct32 {
 public:
  explicit Dct32(code_reg subbands) : subbands_(subbands) {}

  void run() {
    for (int i : {0, 3, 1, 2}) {
      for (int k : {i, 7 - i}) {
        for (int input : {k, 31 - k, 15 - k, 16 + k}) ldr(values_[input], subbands_, 4 * input);
        butterfly(k, 31 - k, cos0[k]);
        butterfly(15 - k, 16 + k, cos0[15 - k]);
        butterflies(k, 15 - k, 16, cos1[k]);
      }
      butterflies(i, 7 - i, 8, cos2[i]);
      if (i == 3) butterflies(0, 3, 4, cos3[0]);
      if (i == 2) butterflies(1, 2, 4, cos3[1]);
    }
    for (int i = 0; i < 32; i += 4) {
      butterfly(i, i + 1, cos4);
      butterfly(i + 2, i + 3, cos4, true);
      sum(i + 2, i + 3);
      if (!(i & 4)) continue;
      sum(i, i + 2);
      sum(i + 2, i + 1);
      sum(i + 1, i + 3);
    }
    for (int half : {0, 16}) {
      constexpr int kChain[] = {8, 12, 10, 14, 9, 13, 11, 15};
      for (int i = 0; i < 7; ++i) sum(half + kChain[i], half + kChain[i + 1]);
    }
  }

  // Calls store(i, register) for each of the 32 results.
  template <typename Store>
  void results(Store store) {
    constexpr int kOrder[16] = {0, 16, 8, 24, 4, 20, 12, 28, 2, 18, 10, 26, 6, 22, 14, 30};
    constexpr int kPartner[15] = {24, 25, 26, 27, 28, 29, 30, 31, 20, 21, 22, 23, 18, 19, 17};
    for (int i = 0; i < 16; ++i) {
      code_var<0> result;
      lsl(result, values_[i], shifts_[i]);
      store(kOrder[i], result);
    }
    for (int i = 0; i < 16; ++i) {
      code_var<0> result;
      const int shift = i < 15 ? combine(result, 16 + i, kPartner[i]) : shifts_[31];
      lsl(result, i < 15 ? result : values_[31], shift);
      store(kOrder[i] + 1, result);
    }
  }

 private:
  // d = a + b, or a - b; returns the shift that is pending.
  int combine(code_reg d, int a, int b, bool minus = false) {
    const int shift = shifts_[b] - shifts_[a];
    if (shift >= 0) {
      minus ? sub(d, values_[a], values_[b]).lsl(shift) : add(d, values_[a], values_[b]).lsl(shift);
    } else {
      minus ? rsb(d, values_[b], values_[a]).lsl(-shift) : add(d, values_[b], values_[a]).lsl(-shift);
    }
    return std::min(shifts_[a], shifts_[b]);
  }

  void sum(int a, int b) { shifts_[a] = combine(values_[a], a, b); }

  // (a, b) = (a + b, (a - b) * factor), with the difference the other way round if `reverse`.
  void butterfly(int a, int b, Factor factor, bool reverse = false) {
    code_var<0> difference, k;
    reverse ? combine(difference, b, a, true) : combine(difference, a, b, true);
    sum(a, b);
    mov(k, factor.factor);
    mulh(values_[b], difference, k);
    shifts_[b] = shifts_[a] + factor.shift;
  }

  // On the values a and b of each group, in every other group the other way round.
  void butterflies(int a, int b, int group, Factor factor) {
    for (int i = 0; i < 32; i += group) butterfly(i + a, i + b, factor, i & group);
  }

  code_reg subbands_;
  code_var<0> values_[32];
  int shifts_[32] = {};
};

// Stores a sum of products as a sample.
void put_sample(code_reg sum, code_reg samples, int offset) {
  if (code_cpu_caps & CPU_ARMV6) {
    ssat(sum, 16, sum, -6);
  } else {
    code_var<0> sign, largest;
    asr(sum, sum, 6);
    asr(sign, sum, 31);
    mov(largest, 32767);
    cmp(sign, sum).asr(15);
    eor(sum, sign, largest).when(NE);
  }
  strh(sum, samples, offset);
}

}  // namespace

void CodeMpaSynth::mpa_synth_gen(CodeContext*, int channels) {
  code_var<0> samples, subbands, history, position;
  {
    // Row 0 takes results 0 and 16, row k results 16 - k and 16 + k, in the column before the position and at it.
    code_var<0> before, at;
    add(at, history, position).lsl(2);
    sub(before, position, 1);
    and_(before, before, 31);
    add(before, history, before).lsl(2);
    Dct32 dct(subbands);
    dct.run();
    dct.results([&](int i, code_reg result) {
      i < 16 ? str(result, before, 128 * (-i & 15)) : str(result, at, 128 * (i - 16));
    });
  }

  // The history is read from column 0 or 2 on, the window from the column where the position's multiple of 4 meets it.
  code_var<0> window, down, sum, mirrored, h, t;
  argument(window, 4);
  add(window, window, 128);
  bic(t, position, 2);
  sub(window, window, t).lsl(2);
  and_(position, position, 2);
  add(t, position, 30);
  and_(t, t, 31);
  ldr(h, history, t).lsl(2);  // the last column of row 0, which may be column 0
  add(history, history, position).lsl(2);

  // d += h * a column of the window
  const auto accumulate = [&](code_reg d, int column) {
    code_var<0> w;
    ldr(w, window, 4 * column);
    mulh(w, w, h);
    add(d, d, w);
  };

  // Row 0 makes samples 0 and 16.
  const int step = 2 * channels;
  mov(sum, 0);
  mov(mirrored, 0);
  accumulate(sum, 30);
  for (int i = 0; i < 32; i += 4) {
    ldr(h, history, 4 * i);
    accumulate(sum, i);
    ldr(h, history, 4 * i + 4);
    accumulate(mirrored, i + 3);
    if (i == 28) break;
    ldr(h, history, 4 * i + 8);
    accumulate(sum, i + 2);
  }
  put_sample(sum, samples, 0);
  put_sample(mirrored, samples, 16 * step);

  // Row k makes samples k and 32 - k.
  add(down, samples, 32 * step);
  code_var<0> count;
  mov(count, 15);
  repeat(count, 1, NE, [&] {
    add(samples, samples, step);
    sub(down, down, step);
    add(history, history, 128);
    add(window, window, 256);
    mov(sum, 0);
    mov(mirrored, 0);
    for (int i = 0; i < 32; i += 4) {
      for (int odd : {0, 1}) {
        ldr(h, history, 4 * (i + odd));
        accumulate(sum, i + 2 * odd);
        accumulate(mirrored, i + 2 * odd + 1);
      }
    }
    put_sample(sum, samples, 0);
    put_sample(mirrored, down, 0);
  });
}

void code_build_mpa_synth(MpaSynthKernel& kernel, int channels) {
  kernel.code_build(CodeMpaSynth::mpa_synth_gen, channels);
}
