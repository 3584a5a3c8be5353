#pragma once

#include <algorithm>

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
  bool contains(int x, int y) const { return x >= left && x < right && y >= top && y < bottom; }
  Rect_zorv moved(int x, int y) const { return {left + x, top + y, right + x, bottom + y}; }
  Rect_zorv widened(int by) const { return {left - by, top - by, right + by, bottom + by}; }
};

// The part that two rectangles share; it can be empty.
inline Rect_zorv intersect(const Rect_zorv& a, const Rect_zorv& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}
