#pragma once

#include <stdint.h>

#include "util/buffer.h"

// One row of the first three planes of an image. Loops take it by value: the compiler then knows that writing pixels
// doesn't change the addresses.
struct RgbRow {
  RgbRow(const buffer_t& image, int64_t x, int64_t y)
      : r(ElementAt<uint8_t>(image, x, y, 0)),
        g(ElementAt<uint8_t>(image, x, y, 1)),
        b(ElementAt<uint8_t>(image, x, y, 2)) {}
  uint8_t *r, *g, *b;
};
