/*
 * Draws lines, rectangles and ovals into a bitmap and moves blocks of its pixels, all limited to
 * the clip rectangle. Shapes are cut into blocks that end in fillBlock(), which clips them and
 * sets the pixels, after canDraw() has turned masks away with a warning. Both ovals take their
 * rows from forOutline(). Sums of coordinates and sizes are int64, so that they don't overflow
 * near INT32_MAX. move() copies bytes directly and does its own clipping.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "images/egr/Bitmap.h"

namespace {

bool canDraw(const egr_Bitmap& bitmapA, const char* signatureA) {
  if (bitmapA.pixelType() != egr_BIT_MASK) return true;
  ert_warning("void egr_Bitmap::%s: drawing on %i bit bitmaps not supported", signatureA,
              egr_bitsPerPixel(bitmapA.pixelType()));
  return false;
}

// Fills what the clip rectangle shows of a block from its first to its last column and row, both included.
void fillBlock(egr_Bitmap& bitmapA, int64 x1A, int64 y1A, int64 x2A, int64 y2A, uint32 fillA) {
  const ets_IntRect clip = bitmapA.clipRect();
  // The clip rectangle excludes its maximum, hence the - 1. Where block and rectangle don't meet,
  // first exceeds last and nothing is set.
  const int64 x1 = std::max<int64>(x1A, clip.vecMin.x), x2 = std::min<int64>(x2A, clip.vecMax.x - 1);
  const int64 y1 = std::max<int64>(y1A, clip.vecMin.y), y2 = std::min<int64>(y2A, clip.vecMax.y - 1);
  for (int64 y = y1; y <= y2; ++y) {
    for (int64 x = x1; x <= x2; ++x) bitmapA.setPixel(x, y, fillA);
  }
}

// Calls row( y, outer, inner ) for the rows of an oval, some twice: its outline lies there from column outer to column
// inner, counted from the left side and again from the right one.
template <class Function>
void forOutline(int32 widthA, int32 heightA, Function rowA) {
  const float radiusX = widthA / 2.0f, radiusY = heightA / 2.0f;
  const auto inset = [=](int32 row) {
    // The lower edge of the row, measured from the middle in radii. In a 4 x 4 oval row 0 has t =
    // -0.5 and an inset of 0.27, rounded to 0.
    const float t = (row + 1 - radiusY) / radiusY;
    return ebs_round((1 - std::sqrt(1 - t * t)) * radiusX);
  };
  int32 inner = ebs_round(radiusX);
  int32 row = 0;
  for (; row < radiusY; ++row) {
    // The next row starts at column next, so this one stops a column before it and the outline has
    // no gap; min() leaves steep parts one column. In the 4 x 4 oval row 0 covers columns 1 to 2
    // and row 1 column 0.
    const int32 next = inset(row), outer = std::min(next + 1, inner);
    rowA(row, outer, inner);
    rowA(heightA - 1 - row, outer, inner);
    inner = next;
  }
  // Equal only for even heights. This row below the middle was already drawn as a mirror image and
  // is now extended to its own inset.
  if (row == radiusY) rowA(row, inner, inset(row));
}

}  // namespace

void egr_Bitmap::drawPixel(int32 xA, int32 yA, uint32 fillA) {
  if (canDraw(*this, "drawPixel( int32 xA, int32 yA )")) fillBlock(*this, xA, yA, xA, yA, fillA);
}

void egr_Bitmap::drawLine(int32 x1A, int32 y1A, int32 x2A, int32 y2A, uint32 fillA) {
  if (!canDraw(*this, "drawLine( int32 x1A, int32 y1A, int32 x2A, int32 y2A, uint32 fillA )")) return;
  const int64 width = std::abs(int64(x2A) - x1A), height = std::abs(int64(y2A) - y1A);
  // Beyond this branch neither is 0, so both slopes can be divided. A single point ends here too.
  if (width == 0 || height == 0) {
    return fillBlock(*this, std::min(x1A, x2A), std::min(y1A, y2A), std::max(x1A, x2A), std::max(y1A, y2A), fillA);
  }
  // A pixel for each column, or for each row when there are more of them.
  const bool isSteep = height > width;
  ets_Int2DVec start(x1A, y1A), end(x2A, y2A);
  if (isSteep ? y2A < y1A : x2A < x1A) std::swap(start, end);
  const ets_IntRect clip = clipRect();
  const double slopeX = (double(end.x) - start.x) / height, slopeY = (double(end.y) - start.y) / width;
  if (isSteep) {
    // Clipping shortens the loop but not the line: offsets still count from the unclipped start,
    // so the visible pixels stay the same and a very long line costs no more than the clip
    // rectangle allows.
    for (int64 y = std::max(start.y, clip.vecMin.y); y <= std::min(end.y, clip.vecMax.y - 1); ++y) {
      const int64 x = start.x + ebs_toInt64(std::nearbyint(slopeX * (y - start.y)));
      fillBlock(*this, x, y, x, y, fillA);
    }
  } else {
    for (int64 x = std::max(start.x, clip.vecMin.x); x <= std::min(end.x, clip.vecMax.x - 1); ++x) {
      const int64 y = start.y + ebs_toInt64(std::nearbyint(slopeY * (x - start.x)));
      fillBlock(*this, x, y, x, y, fillA);
    }
  }
}

void egr_Bitmap::drawRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA) {
  if (!canDraw(*this, "drawRect( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA )")) return;
  // With a width of 0, right would be xMinA - 1 and the vertical edges would still be drawn.
  if (widthA <= 0 || heightA <= 0) return;
  const int64 right = int64(xMinA) + widthA - 1, bottom = int64(yMinA) + heightA - 1;
  fillBlock(*this, xMinA, yMinA, right, yMinA, fillA);
  fillBlock(*this, xMinA, bottom, right, bottom, fillA);
  fillBlock(*this, xMinA, yMinA, xMinA, bottom, fillA);
  fillBlock(*this, right, yMinA, right, bottom, fillA);
}

void egr_Bitmap::fillRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA) {
  if (!canDraw(*this, "fillRect( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA )")) return;
  // Empty sizes need no check: the last column or row then lies before the first.
  fillBlock(*this, xMinA, yMinA, int64(xMinA) + widthA - 1, int64(yMinA) + heightA - 1, fillA);
}

void egr_Bitmap::drawOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA) {
  if (!canDraw(*this, "drawOval( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA )")) return;
  if (widthA <= 0 || heightA <= 0) return;
  const int64 right = int64(xMinA) + widthA - 1;
  forOutline(widthA, heightA, [&](int32 row, int32 outer, int32 inner) {
    const int64 y = int64(yMinA) + row;
    fillBlock(*this, int64(xMinA) + outer, y, int64(xMinA) + inner, y, fillA);
    fillBlock(*this, right - inner, y, right - outer, y, fillA);
  });
}

void egr_Bitmap::fillOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA) {
  if (!canDraw(*this, "fillOval( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA )")) return;
  if (widthA <= 0 || heightA <= 0) return;
  const int64 right = int64(xMinA) + widthA - 1;
  forOutline(widthA, heightA, [&](int32 row, int32 outer, int32) {
    const int64 y = int64(yMinA) + row;
    fillBlock(*this, int64(xMinA) + outer, y, right - outer, y, fillA);
  });
}

void egr_Bitmap::move(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, int32 deltaXA, int32 deltaYA) {
  const int32 bitsPerPixel = egr_bitsPerPixel(pixelType());
  if (bitsPerPixel % 8 != 0) {
    ert_warning(
        "void egr_Bitmap::move( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, int32 deltaXA, int32 deltaYA ): "
        "moving on %i bit bitmaps not supported",
        bitsPerPixel);
    return;
  }
  // What lies inside the clip rectangle both before and afterwards.
  const ets_IntRect clip = clipRect();
  const auto common = [](int64 first, int64 size, int64 delta, int64 clipMin, int64 clipMax) {
    // Subtracting delta keeps what lands inside the clip rectangle. For columns 8 to 11, a delta
    // of 3 and a clip range from 0 to 12 this gives 8 to 9, the end excluded: only column 8 moves,
    // to 11.
    return std::pair(std::max({first, clipMin, clipMin - delta}), std::min({first + size, clipMax, clipMax - delta}));
  };
  const auto [left, right] = common(xMinA, widthA, deltaXA, clip.vecMin.x, clip.vecMax.x);
  const auto [top, bottom] = common(yMinA, heightA, deltaYA, clip.vecMin.y, clip.vecMax.y);
  // A negative width would become a huge size in memmove(). Rows need no check, as their loop just
  // doesn't run.
  if (left >= right) return;
  const int64 bytesPerPixel = bitsPerPixel / 8;
  for (int64 i = top; i < bottom; ++i) {
    const int64 y = deltaYA > 0 ? bottom - 1 - (i - top) : i;  // no row is overwritten before it is copied
    // Source and target can overlap within a row when deltaYA is 0, which memcpy() would not
    // allow.
    std::memmove(row(y + deltaYA) + (left + deltaXA) * bytesPerPixel, row(y) + left * bytesPerPixel,
                 (right - left) * bytesPerPixel);
  }
}
