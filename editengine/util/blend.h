#pragma once

#include <stdint.h>

// A number from 0 to 255 x 255 divided by 255 and rounded to the nearest integer, exactly. All values on the way fit in
// 16 bits, which the compiler uses in loops.
inline uint8_t DivideBy255(uint16_t number) {
  const uint16_t t = number + 128;
  return static_cast<uint16_t>(t + (t >> 8)) >> 8;
}

// Linear interpolation: the value that lies weight / 255 of the way from the first to the second; `weight` is 0 to 255.
inline uint8_t Blend(uint8_t a, uint8_t b, uint8_t weight) { return DivideBy255(a * (255 - weight) + b * weight); }
