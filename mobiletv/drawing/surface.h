#pragma once

#include <stdint.h>

#include <algorithm>

#include "mobiletv/kernels/code_draw.h"

// Pixels from left to right - 1 and from top to bottom - 1.
struct Rect_zorv {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  bool operator==(const Rect_zorv&) const = default;
  int width() const { return right - left; }
  int height() const { return bottom - top; }
  bool empty() const { return right <= left || bottom <= top; }
  Rect_zorv moved(int x, int y) const { return {left + x, top + y, right + x, bottom + y}; }
};

// The part that two rectangles share; it can be empty.
inline Rect_zorv intersect(const Rect_zorv& a, const Rect_zorv& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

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
