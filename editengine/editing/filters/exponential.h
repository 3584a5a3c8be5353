#pragma once

#include <math.h>
#include <stdint.h>

#include <bit>
#include <limits>

// e^x by range reduction and a polynomial, within a few units of the last place, the same on every processor; the
// library's function isn't.
inline float Exponential(float x) {
  const float power = floorf(x * 1.442695f);
  if (!(power > -127)) return 0;
  if (power >= 128) return std::numeric_limits<float>::infinity();
  const float r = (x - power * 0.69314575f) - power * 1.4286068e-6f;
  const float q = r * r;
  const float odd = ((q * 0.00031965933f + 0.008489886f) * q + 0.16667984f) * q + 1;
  const float even = ((q * 0.0011915683f + 0.04160188f) * q + 0.499999f) * q + 1;
  return (even + r * odd) * std::bit_cast<float>((static_cast<int32_t>(power) + 127) << 23);
}
