/*
 * Copies a rectangle of one bitmap into a rectangle of another at a different size, either from
 * the nearest pixels or by bilinear interpolation. Both methods cut the rectangles to their
 * bitmaps first and take the scale from what is left; the clip rectangle then merely selects which
 * pixels are written. stretch() converts layouts pixel by pixel with converted().
 * stretchBilinear() imports the source into its own layout and mixes channel by channel, with
 * positions from taps(), but leaves masks and unchanged sizes to stretch().
 */
#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "images/egr/Bitmap.h"

namespace {

// A pixel in another layout. Masks become opaque or transparent where there is alpha, and take its highest bit.
uint32 converted(uint32 pixelA, egr_PixelType fromA, egr_PixelType toA) {
  if (fromA == toA) return pixelA;
  // Only gray and ARGB get here, as stretch() refuses other colours. The highest bit decides: gray
  // 0x80 becomes 1 and 0x7F becomes 0.
  if (toA == egr_BIT_MASK) return pixelA >> (fromA == egr_BYTE_GRAY ? 7 : 31);
  if (fromA == egr_BIT_MASK && toA == egr_LONG_ARGB) return pixelA ? 0xFF000000 : 0;
  uint8 red, green, blue, alpha;
  egr_decompose(fromA, pixelA, red, green, blue, alpha);
  return egr_compose(toA, red, green, blue, 255);
}

// The bits of a channel in a pixel.
struct Channel {
  int32 shift;
  uint32 mask;
};

// The spans point into static arrays and stay valid. The default is meant for ARGB; masks don't
// get here, since stretchBilinear() passes them on before.
std::span<const Channel> channels(egr_PixelType pixelTypeA) {
  static constexpr Channel k8[] = {{0, 255}, {8, 255}, {16, 255}, {24, 255}};
  static constexpr Channel k555[] = {{0, 31}, {5, 31}, {10, 31}};
  static constexpr Channel k565[] = {{0, 31}, {5, 63}, {11, 31}};
  switch (pixelTypeA) {
    case egr_SHORT_555_RGB:
      return k555;
    case egr_SHORT_565_RGB:
      return k565;
    case egr_BYTE_GRAY:
      return std::span(k8).first(1);
    case egr_LONG_RGB:
      return std::span(k8).first(3);
    default:
      return k8;
  }
}

// Where a position falls between two pixels of a row or column, and the weight of the second.
struct Tap {
  int32 first;
  int32 second;
  double weight;
};

// sizeA positions between the first and the last of sourceSizeA pixels, from firstA on. The last one meets the last
// pixel when isAlignedA.
std::vector<Tap> taps(int32 firstA, int32 sourceSizeA, int32 sizeA, bool isAlignedA) {
  std::vector<Tap> result(sizeA);
  const int32 last = sourceSizeA - 1;
  for (int32 i = 0; i < sizeA; ++i) {
    // For 3 source pixels and 5 aligned positions, i = 3 gives 3 * 2 / 4 = 1.5: pixels 1 and 2,
    // half each. max() avoids a division by 0 when there is a single position.
    const double position = double(i) * last / std::max(isAlignedA ? sizeA - 1 : sizeA, 1);
    const int32 pixel = static_cast<int32>(position);
    // On the last pixel there is no following one, so second stays there and nothing beyond the
    // source is read.
    result[i] = {firstA + pixel, firstA + std::min(pixel + 1, last), position - pixel};
  }
  return result;
}

}  // namespace

void egr_Bitmap::stretch(const ets_IntRect& rectA, const egr_Bitmap& srcA, const ets_IntRect& srcRectA) {
  // Writing into the bitmap that is being read would change pixels still needed, so a copy becomes
  // the source.
  if (&srcA == this) return stretch(rectA, egr_Bitmap(srcA), srcRectA);
  const egr_PixelType type = srcA.pixelType();
  const bool isColor = type != egr_BIT_MASK && type != egr_BYTE_GRAY;
  if (isColor && (pixelType() == egr_BYTE_GRAY || (pixelType() == egr_BIT_MASK && type != egr_LONG_ARGB))) {
    throw ert_Error("Cannot convert from %s to %s", egr_string(type).c_str(), egr_string(pixelType()).c_str());
  }
  const ets_IntRect target = rectA & rect(), source = srcRectA & srcA.rect(), visible = target & clipRect();
  // Without source pixels nearest() would still return 0 and name a pixel that isn't there. An
  // empty target leaves the loops empty.
  if (source.isEmpty()) return;
  // Rounds down, so the result stays below sourceSize. The product needs int64: 50000 * 50000 is
  // already too large for int32.
  const auto nearest = [](int32 i, int32 size, int32 sourceSize) { return int32(int64(i) * sourceSize / size); };
  std::vector<int32> columns;
  for (int32 x = visible.vecMin.x; x < visible.vecMax.x; ++x) {
    columns.push_back(source.vecMin.x + nearest(x - target.vecMin.x, target.width(), source.width()));
  }
  for (int32 y = visible.vecMin.y; y < visible.vecMax.y; ++y) {
    const int32 row = source.vecMin.y + nearest(y - target.vecMin.y, target.height(), source.height());
    int32 x = visible.vecMin.x;
    for (const int32 column : columns) setPixel(x++, y, converted(srcA.pixel(column, row), type, pixelType()));
  }
}

void egr_Bitmap::stretchBilinear(const ets_IntRect& rectA, const egr_Bitmap& srcA, const ets_IntRect& srcRectA) {
  if (&srcA == this) return stretchBilinear(rectA, egr_Bitmap(srcA), srcRectA);
  const ets_IntRect target = rectA & rect(), source = srcRectA & srcA.rect(), visible = target & clipRect();
  if (target.isEmpty() || source.isEmpty()) return;
  if (srcA.pixelType() != pixelType()) {
    egr_Bitmap bitmap;
    bitmap.import(srcA, pixelType(), alignmentExponent(), pixelType() == egr_BIT_MASK);
    return stretchBilinear(rectA, bitmap, srcRectA);
  }
  const bool isSameSize = target.width() == source.width() && target.height() == source.height();
  // At the same size stretch() copies exactly, while colour positions would not meet the pixels:
  // of two columns the second would fall at 0.5 and be a mixture.
  if (pixelType() == egr_BIT_MASK || isSameSize) return stretch(rectA, srcA, srcRectA);

  const bool isGray = pixelType() == egr_BYTE_GRAY, isShort = egr_bitsPerPixel(pixelType()) == 16;
  const std::vector<Tap> columns = taps(source.vecMin.x, source.width(), target.width(), isGray);
  const std::vector<Tap> rows = taps(source.vecMin.y, source.height(), target.height(), isGray);
  for (int32 y = visible.vecMin.y; y < visible.vecMax.y; ++y) {
    const Tap& row = rows[y - target.vecMin.y];
    for (int32 x = visible.vecMin.x; x < visible.vecMax.x; ++x) {
      const Tap& column = columns[x - target.vecMin.x];
      const uint32 p00 = srcA.pixel(column.first, row.first), p01 = srcA.pixel(column.second, row.first);
      const uint32 p10 = srcA.pixel(column.first, row.second), p11 = srcA.pixel(column.second, row.second);
      uint32 pixel = 0;
      for (const auto& [shift, mask] : channels(pixelType())) {
        const auto channel = [shift = shift, mask = mask](uint32 value) { return double(value >> shift & mask); };
        const auto mix = [](double a, double b, double weight) { return a + (b - a) * weight; };
        // Mixes along both rows first and then between them. The result lies between the four
        // values, so it fits into the channel without clamping.
        const double value = mix(mix(channel(p00), channel(p01), column.weight),
                                 mix(channel(p10), channel(p11), column.weight), row.weight);
        pixel |= uint32(isShort ? std::nearbyint(value) : value) << shift;
      }
      setPixel(x, y, pixel);
    }
  }
}
