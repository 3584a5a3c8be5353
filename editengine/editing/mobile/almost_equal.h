#pragma once

#include <cmath>

namespace lumora_editing_mobile {

// Parameters that differ by less than the tolerance count as the same.
constexpr float kParameterTolerance = 0.001f;

inline bool AlmostEqual(float a, float b, float tolerance = kParameterTolerance) {
  return std::fabs(a - b) < tolerance;
}

}  // namespace lumora_editing_mobile
