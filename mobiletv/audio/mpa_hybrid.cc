// The inverse transform of n lines X to 2n samples x is, without its window,
//
//   x[i] = sum of X[k] cos(pi / 4n (2i + 1 + n) (2k + 1))
//
// All of them follow from y[j], j = 0 to n - 1, by symmetry: x is y from its middle up, then -y all the way down, then
// -y up to its middle.
//
//   y[j] = sum of X[k] cos(pi / 4n (2j + 1) (2k + 1)) = 1 / (2 cos(pi / 4n (2j + 1))) * Y[j]
//   Y[j] = sum of Z[k] cos(pi / 2n (2j + 1) k), where Z[0] = X[0] and Z[k] = X[k] + X[k - 1]
//
// The window's table has the factor before Y. The sum Y splits into even k, which is a sum of the same form with half
// as many terms, and odd k, which the same step brings into that form.

#include "mobiletv/audio/mpa_hybrid.h"

#include <math.h>

#include <algorithm>

#include "mobiletv/audio/fixed_point.h"

namespace {

constexpr int32_t q31(double value) { return to_fixed(value, 31); }
constexpr int32_t q28(double value) { return to_fixed(value, 28); }

Wrapping times(Wrapping value, int32_t q31_factor) {
  const Wrapping half = {mul_high(value.value, q31_factor)};
  return half + half;
}

// Y from its parts with even and with odd k, of which the latter lack the factors 1 / (2 cos(pi / 2n (2j + 1))).
template <int n>
void join(const Wrapping* even, const Wrapping* odd, const int32_t (&q28_factors)[n / 2], Wrapping* y) {
  for (int j = 0; j < n / 2; ++j) {
    const Wrapping part = {mul_fixed<28>(odd[j].value, q28_factors[j])};
    y[j] = even[j] + part;
    y[n - 1 - j] = even[j] - part;
  }
}

// Y for n = 9, of every other value.
void transform9(const Wrapping* z, Wrapping* y) {
  constexpr int32_t kCos10 = q31(0.984807753012208), kCos20 = q31(0.939692620785908), kCos30 = q31(0.866025403784439),
                    kCos40 = q31(0.766044443118978), kCos50 = q31(0.642787609686539), kCos70 = q31(0.342020143325669),
                    kCos80 = q31(0.173648177666930);
  const Wrapping z0 = z[0], z1 = z[2], z2 = z[4], z3 = z[6], z4 = z[8], z5 = z[10], z6 = z[12], z7 = z[14], z8 = z[16];

  // Even terms, the same for y[j] and y[8 - j].
  const Wrapping base = z0 + z6.half();
  const Wrapping even0 = base + times(z2, kCos20) + times(z4, kCos40) + times(z8, kCos80);
  const Wrapping even2 = base - times(z2, kCos80) - times(z4, kCos20) + times(z8, kCos40);
  const Wrapping even3 = base + base + base - even0 - even2;
  const Wrapping sum = z2 - z4 - z8;
  const Wrapping even1 = z0 - z6 + sum.half();
  const Wrapping even4 = z0 - z6 - sum;

  // Odd terms, with the other sign for y[8 - j].
  const Wrapping middle = times(z3, kCos30);
  const Wrapping odd0 = middle + times(z1, kCos10) + times(z5, kCos50) + times(z7, kCos70);
  const Wrapping odd1 = times(z1 - z5 - z7, kCos30);
  const Wrapping odd2 = times(z1, kCos50) - middle - times(z5, kCos70) + times(z7, kCos10);
  const Wrapping odd3 = odd0 - odd2 - middle - middle - middle;

  y[0] = even0 + odd0;
  y[1] = even1 + odd1;
  y[2] = even2 + odd2;
  y[3] = even3 + odd3;
  y[4] = even4;
  y[5] = even3 - odd3;
  y[6] = even2 - odd2;
  y[7] = even1 - odd1;
  y[8] = even0 - odd0;
}

void transform18(const int32_t* x, Wrapping* y) {
  constexpr int32_t kFactors[9] = {q28(0.501909918771674), q28(0.517638090205042), q28(0.551688959481246),
                                   q28(0.610387294380728), q28(0.707106781186548), q28(0.871723397810549),
                                   q28(1.183100791576249), q28(1.931851652578137), q28(5.736856622834916)};
  Wrapping z[18], even[9], odd[9];
  z[0] = {x[0]};
  for (int k = 1; k < 18; ++k) z[k] = Wrapping{x[k]} + Wrapping{x[k - 1]};
  for (int k = 17; k > 1; k -= 2) z[k] = z[k] + z[k - 2];
  transform9(z, even);
  transform9(z + 1, odd);
  join<18>(even, odd, kFactors, y);
}

// Y for n = 3, of every other value.
void transform3(const Wrapping* z, Wrapping* y) {
  const Wrapping base = z[0] + z[4].half(), odd = times(z[2], q31(0.866025403784439));
  y[0] = base + odd;
  y[1] = z[0] - z[4];
  y[2] = base - odd;
}

// Of every third line.
void transform6(const int32_t* x, Wrapping* y) {
  constexpr int32_t kFactors[3] = {q28(0.517638090205042), q28(0.707106781186548), q28(1.931851652578137)};
  Wrapping z[6], even[3], odd[3];
  z[0] = {x[0]};
  for (int k = 1; k < 6; ++k) z[k] = Wrapping{x[3 * k]} + Wrapping{x[3 * k - 3]};
  z[5] = z[5] + z[3];
  z[3] = z[3] + z[1];
  transform3(z, even);
  transform3(z + 1, odd);
  join<6>(even, odd, kFactors, y);
}

// These two take what the granule before left in `overlap`, and leave there what the next one gets.
void transform_long(const int32_t* lines, const int32_t* window, int32_t* overlap, int32_t* sound) {
  Wrapping y[18];
  transform18(lines, y);
  for (int i = 0; i < 9; ++i) {
    sound[i] = wrap_add(overlap[i], mul_high(y[9 + i].value, window[i]));
    sound[9 + i] = wrap_add(overlap[9 + i], mul_high(y[17 - i].value, window[9 + i]));
  }
  for (int i = 0; i < 9; ++i) {
    overlap[i] = mul_high(y[8 - i].value, window[18 + i]);
    overlap[9 + i] = mul_high(y[i].value, window[27 + i]);
  }
}

void transform_short(const int32_t* lines, const int32_t* window, int32_t* overlap, int32_t* sound) {
  int32_t sum[36] = {};
  std::copy_n(overlap, 18, sum);
  for (int block = 0; block < 3; ++block) {
    Wrapping y[6];
    transform6(lines + block, y);
    int32_t* const place = sum + 6 + 6 * block;
    for (int i = 0; i < 12; ++i) {
      const Wrapping value = i < 3 ? y[3 + i] : i < 9 ? y[8 - i] : y[i - 9];
      place[i] = wrap_add(place[i], mul_high(value.value, window[i]));
    }
  }
  std::copy_n(sum, 18, sound);
  std::copy_n(sum + 18, 18, overlap);
}

}  // namespace

void MpaHybrid::init() {
  const auto sine = [](double i, int length) { return sin(M_PI / length * (i + 0.5)); };
  const auto scaled = [](double value, int i) { return to_fixed(value * 0.5 / cos(M_PI / 72 * (2 * i + 19)), 27); };
  for (int i = 0; i < 36; ++i) {
    const double start = i < 18 ? sine(i, 36) : i < 24 ? 1 : i < 30 ? sine(i - 18, 12) : 0;
    const double stop = i < 6 ? 0 : i < 12 ? sine(i - 6, 12) : i < 18 ? 1 : sine(i, 36);
    mdct_win_[NORMAL][i] = scaled(sine(i, 36), i);
    mdct_win_[START][i] = scaled(start, i);
    mdct_win_[STOP][i] = scaled(stop, i);
    mdct_win_[SHORT][i] = i < 12 ? scaled(sine(i, 12), 3 * i + 1) : 0;
  }
  for (int type = 0; type < 4; ++type) {
    for (int i = 0; i < 36; ++i) mdct_win_[4 + type][i] = i % 2 ? -mdct_win_[type][i] : mdct_win_[type][i];
  }
}

void MpaHybrid::compute_antialias(int32_t* lines, int subbands) {
  constexpr struct {
    int32_t cs, ca;
  } kButterflies[8] = {
      {q31(0.857492925712544), q31(-0.514495755427527)}, {q31(0.881741997317705), q31(-0.471731968564972)},
      {q31(0.949628649102733), q31(-0.313377454203902)}, {q31(0.983314592491790), q31(-0.181913199610981)},
      {q31(0.995517816067586), q31(-0.094574192526420)}, {q31(0.999160558178148), q31(-0.040965582885304)},
      {q31(0.999899195244447), q31(-0.014198568572471)}, {q31(0.999993155070280), q31(-0.003699974673760)}};
  for (int32_t* border = lines + 18; subbands > 0; --subbands, border += 18) {
    for (int i = 0; i < 8; ++i) {
      const auto [cs, ca] = kButterflies[i];
      const Wrapping below = {border[-1 - i]}, above = {border[i]};
      border[-1 - i] = (times(below, cs) - times(above, ca)).value;
      border[i] = (times(above, cs) + times(below, ca)).value;
    }
  }
}

void MpaHybrid::compute_imdct(const int32_t* lines, BlockType block_type, bool switch_point, int32_t (*overlap)[18],
                              int32_t (*samples)[32]) const {
  int used = 576;
  while (used > 0 && lines[used - 1] == 0) --used;

  for (int subband = 0; subband < 32; ++subband, ++overlap) {
    const BlockType type = switch_point && subband < 2 ? NORMAL : block_type;
    const int32_t* const window = mdct_win_[type + subband % 2 * 4];
    int32_t sound[18];
    if (18 * subband >= used) {
      std::copy_n(*overlap, 18, sound);
      std::fill_n(*overlap, 18, 0);
    } else if (type == SHORT) {
      transform_short(lines + 18 * subband, window, *overlap, sound);
    } else {
      transform_long(lines + 18 * subband, window, *overlap, sound);
    }
    for (int i = 0; i < 18; ++i) samples[i][subband] = sound[i];
  }
}
