#pragma once

#include <stdint.h>

// The arithmetic of the audio codecs. Qn is a 32-bit number that stands for its value times 2^n.
//
// Sums wrap and products drop the bits below: sound streams leave headroom, and damaged ones may give any number. Only
// the last step, clip_int16, saturates.

inline int32_t wrap_add(int32_t a, int32_t b) { return static_cast<uint32_t>(a) + static_cast<uint32_t>(b); }
inline int32_t wrap_sub(int32_t a, int32_t b) { return static_cast<uint32_t>(a) - static_cast<uint32_t>(b); }

// The upper word of the product: one instruction.
inline int32_t mul_high(int32_t a, int32_t b) { return int64_t{a} * b >> 32; }

// a * b, where b is in Q(kBits).
template <int kBits>
int32_t mul_fixed(int32_t a, int32_t b) {
  return int64_t{a} * b >> kBits;
}

// The same sums for long formulas.
struct Wrapping {
  int32_t value;
  Wrapping half() const { return {value >> 1}; }
};
inline Wrapping operator+(Wrapping a, Wrapping b) { return {wrap_add(a.value, b.value)}; }
inline Wrapping operator-(Wrapping a, Wrapping b) { return {wrap_sub(a.value, b.value)}; }

inline int16_t clip_int16(int32_t value) { return value < -32768 ? -32768 : value > 32767 ? 32767 : value; }

// For tables: the value in Q(bits), rounded to the nearest, halves away from 0, and limited to what fits.
constexpr int32_t to_fixed(double value, int bits) {
  const double scaled = value * static_cast<double>(int64_t{1} << bits);
  if (scaled >= INT32_MAX) return INT32_MAX;
  if (scaled <= INT32_MIN) return INT32_MIN;
  return static_cast<int32_t>(scaled < 0 ? scaled - 0.5 : scaled + 0.5);
}
