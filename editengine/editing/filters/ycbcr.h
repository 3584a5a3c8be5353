#pragma once

#include <stdint.h>

#include <algorithm>

// RGB and full-range YCbCr (BT.601) with levels from 0 to 255, in whole numbers: every processor gives the same result.
// Both factors of each product have 16 bits, which is what vectors multiply best.

struct YCbCr {
  uint16_t y, cb, cr;
};

namespace internal {

// Weights are in 1/65535, and levels are multiplied by 257, which makes them up to 65535. In the sum of their products,
// one level of the result is this much:
constexpr int64_t kLevel = (1 << 24) - 1;
constexpr int64_t kHalf = 32768;  // the middle of Cb and Cr

// sum / kLevel, rounded down. Such a quotient is (sum + 1 + quotient) / 2^24; on the right an estimate will do.
inline uint16_t ToLevel(uint32_t sum) { return (sum + 1 + ((sum + 1) >> 24)) >> 24; }

// The same for levels as they are: multiplied by 257, their sum wouldn't fit. So what is added, the 1 above included,
// is divided by 257 instead. `shift` levels more keep the sum positive; their number is one with which the rounding of
// that division changes no colour. The test tries them all.
template <int chroma_weights, int shift>
inline uint8_t ToChannel(uint32_t sum) {
  constexpr int64_t kAdded = 32767 + 1 - kHalf * chroma_weights + shift * kLevel;
  sum += static_cast<uint32_t>((kAdded + 128) / 257);
  const int16_t level = ((sum + ((sum + (sum >> 16)) >> 8)) >> 16) - shift;
  return std::clamp<int16_t>(level, 0, 255);
}

// For weights beyond 65535.
inline uint16_t Twice(uint16_t level) { return 2 * level; }

}  // namespace internal

inline YCbCr ToYCbCr(uint8_t red, uint8_t green, uint8_t blue) {
  using internal::ToLevel;
  constexpr uint32_t kNeutral = internal::kHalf * 65535 - 1;
  const uint16_t r = 257 * red, g = 257 * green, b = 257 * blue;
  return {ToLevel(32767 + 19595u * r + 38469u * g + 7471u * b),
          ToLevel(kNeutral - 11075u * r - 21692u * g + 32768u * b),
          ToLevel(kNeutral + 32768u * r - 27459u * g - 5308u * b)};
}

inline uint8_t RedOf(const YCbCr& c) {
  return internal::ToChannel<61 + 91880, 403>(65535u * c.y + 61u * c.cb + 45940u * internal::Twice(c.cr));
}
inline uint8_t GreenOf(const YCbCr& c) {
  return internal::ToChannel<-22544 - 46792, 308>(65535u * c.y - 22544u * c.cb - 46792u * c.cr);
}
inline uint8_t BlueOf(const YCbCr& c) {
  return internal::ToChannel<116128 + 65, 250>(65535u * c.y + 58064u * internal::Twice(c.cb) + 65u * c.cr);
}
