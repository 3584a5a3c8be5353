#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/ert/Types.h"

// The kernel's only way from a floating-point number to an integer, a saturating one: towards zero, the nearest integer
// when the number is out of range, 0 for no number. A plain conversion differs between processors there.
template <class Integer>
Integer ebs_toInteger(double valueA) {
  using Limits = std::numeric_limits<Integer>;
  // The limits of 64 bits are no doubles; -min is the first double beyond max.
  constexpr double min = static_cast<double>(Limits::min());
  constexpr double beyondMax = static_cast<double>(Limits::max() / 2 + 1) * 2;
  if (std::isnan(valueA)) return 0;
  if (valueA <= min) return Limits::min();
  if (valueA >= beyondMax) return Limits::max();
  return static_cast<Integer>(valueA);
}

inline int32 ebs_toInt32(double valueA) { return ebs_toInteger<int32>(valueA); }
inline int64 ebs_toInt64(double valueA) { return ebs_toInteger<int64>(valueA); }
// The nearest integer, the even one of two.
inline int32 ebs_round(double valueA) { return ebs_toInt32(std::rint(valueA)); }

inline uint8 ebs_clampToByte(int32 valueA) { return static_cast<uint8>(std::clamp(valueA, 0, 255)); }
