#pragma once

#include <stdint.h>

#include "mobiletv/base/rect.h"
#include "mobiletv/kernels/code_draw.h"

// Pixels in memory that something else owns.
struct Surface {
  uint8_t* pixels = nullptr;  // the one at (0, 0)
  int width = 0;
  int height = 0;
  FrameLayout layout = {};

  uint8_t* at(int x, int y) const { return pixels + y * layout.stride + x * layout.step; }
  Rect_zorv bounds() const { return {0, 0, width, height}; }

  // The part of it within the rectangle.
  Surface cut(const Rect_zorv& rect) const {
    const Rect_zorv part = intersect(rect, bounds());
    if (part.empty()) return {pixels, 0, 0, layout};
    return {at(part.left, part.top), part.width(), part.height(), layout};
  }
};
