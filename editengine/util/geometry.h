#pragma once

#include <algorithm>
#include <limits>

template <class T>
struct Point {
  T x = 0;
  T y = 0;
};
using Point2f = Point<float>;

// An upright (axis-aligned) rectangle, held by the corner with the smaller coordinates and the one with the larger.
template <class T>
struct Rectangle {
  // The empty rectangle, which any point enlarges.
  Rectangle()
      : min{std::numeric_limits<T>::max(), std::numeric_limits<T>::max()},
        max{std::numeric_limits<T>::lowest(), std::numeric_limits<T>::lowest()} {}
  // From two opposite corners, in any order.
  Rectangle(Point<T> a, Point<T> b)
      : min{std::min(a.x, b.x), std::min(a.y, b.y)}, max{std::max(a.x, b.x), std::max(a.y, b.y)} {}
  Rectangle(T x, T y, T width, T height) : min{x, y}, max{x + width, y + height} {}

  T Width() const { return max.x - min.x; }
  T Height() const { return max.y - min.y; }

  Point<T> min;
  Point<T> max;
};
