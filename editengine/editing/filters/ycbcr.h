#pragma once

#include <stdint.h>

#include <algorithm>

// RGB and full-range YCbCr with levels from 0 to 255, in whole numbers: every processor gives the same result. All
// numbers on the way have 16 bits, so that vectors hold many of them.

struct YCbCr {
  uint16_t y, cb, cr;
};

namespace internal {

constexpr int64_t DivideDown(int64_t a, int64_t b) { return a / b - (a % b < 0); }

// weight x level + kAdded = 65536 whole + 256 high + low
template <int weight>
struct WeightedLevel {
  static constexpr int kWhole = DivideDown(weight + 32768, 65536);
  static constexpr int kRest = weight - 65536 * kWhole;
  // Instead of a negative rest of the weight, the same for 255 - level.
  static constexpr int kAdded = kRest < 0 ? -255 * kRest : 0;

  explicit WeightedLevel(uint16_t level) : whole(kWhole * level) {
    const uint16_t factor = kRest < 0 ? 255 - level : level;
    constexpr uint16_t rest = kRest < 0 ? -kRest : kRest;
    high = uint32_t{static_cast<uint16_t>(factor << 8)} * rest >> 16;
    low = static_cast<uint16_t>(factor * rest) & 255;
  }

  uint16_t whole, high, low;
};

// Here `high` would become so large that sums don't fit.
template <>
struct WeightedLevel<32768> {
  static constexpr int kAdded = 0;
  explicit WeightedLevel(uint16_t level) : whole(level / 2), high(level % 2 * 128), low(0) {}
  uint16_t whole, high, low;
};

// (257 (weight_a a + weight_b b + weight_c c) + offset) / (2^24 - 1), rounded down: levels as if they had 16 bits,
// weights in 1/65535. Exact from 0 to 255.
template <int weight_a, int weight_b, int weight_c, int64_t offset>
int16_t SumOfLevels(uint16_t a, uint16_t b, uint16_t c) {
  using A = WeightedLevel<weight_a>;
  using B = WeightedLevel<weight_b>;
  using C = WeightedLevel<weight_c>;
  constexpr int64_t kOffset = offset - int64_t{257} * (A::kAdded + B::kAdded + C::kAdded);
  constexpr int kAdded = DivideDown(kOffset, 257);
  constexpr int kWhole = DivideDown(kAdded, 65536), kRest = kAdded - 65536 * kWhole;
  constexpr int kPositive = 512;  // keeps `whole` from becoming negative

  const A from_a(a);
  const B from_b(b);
  const C from_c(c);
  const uint16_t whole = from_a.whole + from_b.whole + from_c.whole + (kWhole + kPositive);
  const uint16_t high = from_a.high + from_b.high + from_c.high + kRest / 256;
  const uint16_t low = from_a.low + from_b.low + from_c.low + kRest % 256;

  // The quotient is (n + quotient + 1) / 2^24 for a numerator n. On the right an estimate will do.
  const uint16_t estimate = whole + high / 256 - kPositive;
  constexpr int kLast = kOffset - int64_t{257} * kAdded + 1;
  const uint16_t carry = static_cast<uint16_t>(low + estimate + kLast) / 256;
  const uint16_t next_carry = static_cast<uint16_t>(low + high + carry) / 256;
  return whole + static_cast<uint16_t>(whole + high + next_carry) / 256 - (kPositive + kPositive / 256);
}

template <int cb_weight, int cr_weight>
uint8_t ToChannel(const YCbCr& color) {
  constexpr int64_t kOffset = 32767 - int64_t{32768} * (cb_weight + cr_weight);
  const int16_t level = SumOfLevels<65535, cb_weight, cr_weight, kOffset>(color.y, color.cb, color.cr);
  return std::min<int16_t>(std::max<int16_t>(level, 0), 255);
}

}  // namespace internal

inline YCbCr ToYCbCr(uint8_t r, uint8_t g, uint8_t b) {
  constexpr int64_t kNeutral = int64_t{32768} * 65535 - 1;
  const auto level = [](int16_t sum) { return static_cast<uint16_t>(sum); };
  return {level(internal::SumOfLevels<19595, 38469, 7471, 32767>(r, g, b)),
          level(internal::SumOfLevels<-11075, -21692, 32768, kNeutral>(r, g, b)),
          level(internal::SumOfLevels<32768, -27459, -5308, kNeutral>(r, g, b))};
}

inline uint8_t RedOf(const YCbCr& color) { return internal::ToChannel<61, 91880>(color); }
inline uint8_t GreenOf(const YCbCr& color) { return internal::ToChannel<-22544, -46792>(color); }
inline uint8_t BlueOf(const YCbCr& color) { return internal::ToChannel<116128, 65>(color); }
