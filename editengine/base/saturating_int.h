#pragma once

#include <stdint.h>

#include <algorithm>
#include <limits>
#include <type_traits>

// The way from a float to an integer, a saturating one: truncates toward zero, stops at the ends of the integer's
// range, and turns NaN into 0. A plain cast of a value that doesn't fit gives another result on each processor. It is
// quicker, so hot loops have it where all values fit.
//   SaturatingInt(x)           int
//   SaturatingInt<uint8_t>(x)  a pixel: 0 to 255
template <class Integer = int32_t, class Float>
constexpr Integer SaturatingInt(Float value) {
  static_assert(std::is_floating_point_v<Float> && std::is_integral_v<Integer> && sizeof(Integer) <= 4);
  // A type that holds both ends of the range exactly.
  using Exact = std::conditional_t<sizeof(Integer) < 4, Float, double>;
  const Exact exact = value;
  const Exact number = exact == exact ? exact : 0;
  return static_cast<Integer>(std::min(std::max(number, Exact{std::numeric_limits<Integer>::min()}),
                                       Exact{std::numeric_limits<Integer>::max()}));
}
