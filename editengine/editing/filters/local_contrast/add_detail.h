#pragma once

#include "editing/filters/local_contrast/pyramid.h"
#include "editing/filters/local_contrast/remapping.h"

// The rows of the local Laplacian filter's output. What the filter sees at a pixel lies between what two neighbouring
// references make of the image. The two are computed together, in the halves of a word: a pair.

namespace local_contrast {

// Rows of pairs. They are functions of the column and the first reference.

struct UnchangedRow {  // where the references make no difference
  const uint8_t* pixels;
  uint32_t operator()(int x, int) const { return pixels[x] * 0x00010001; }
};

struct RemappedRow {
  const uint8_t* pixels;
  const uint32_t* pairs;  // Remapping::RemappedPairs(0)
  uint32_t operator()(int x, int first) const { return pairs[first * 256 + pixels[x]]; }
};

struct StoredRow {
  const uint8_t* pixels;
  int pixel_size;
  uint32_t operator()(int x, int first) const {
    const uint8_t* const values = pixels + x * pixel_size + first;
    return values[0] | values[1] << 16;
  }
};

inline uint8_t ToPixel(int value) { return std::clamp(value, 0, 255); }

// Enlarge for both halves.
inline uint32_t EnlargePair(uint32_t covering, uint32_t beside) {
  const uint32_t t = ((3 * covering + beside) << 6) - covering + 0x00800080;  // 191 covering + 64 beside + 128
  return (t + (t >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
}

// The top of the pyramid: the pixels themselves.
template <class Row>
void ComputeTop(const uint8_t* input, const Remapping& remapping, Row row, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) {
    const Remapping::Place place = remapping.Find(input[x]);
    const uint32_t pair = row(x, place.first);
    out[x] = Blend(pair & 0xFF, pair >> 16, place.weight);
  }
}

// Below it: `out` holds the row as enlarged from the level above and receives its detail, which is the difference
// between a pixel and the enlarged level above. `covering` and `beside` are the rows of that level, from the column
// before the one that covers the first pixel; `odd` says that this pixel's own column is odd.
template <class Row, class RowAbove>
void AddDetail(const uint8_t* input, const Remapping& remapping, Row row, RowAbove covering, RowAbove beside, bool odd,
               int width, uint8_t* out) {
  // First all pairs are collected. The rest is then arithmetic on vectors.
  constexpr int kBlock = 128;
  uint32_t pixels[kBlock], a[kBlock], b[kBlock], c[kBlock], d[kBlock];
  uint8_t weights[kBlock];
  for (int start = 0; start < width; start += kBlock) {
    const int count = std::min(kBlock, width - start);
    for (int i = 0; i < count; ++i) {
      const int x = start + i, above = (x + odd) / 2 + 1, next = above + ((x + odd) % 2 == 0 ? -1 : 1);
      const Remapping::Place place = remapping.Find(input[x]);
      pixels[i] = row(x, place.first);
      a[i] = covering(above, place.first);
      b[i] = beside(above, place.first);
      c[i] = covering(next, place.first);
      d[i] = beside(next, place.first);
      weights[i] = place.weight;
    }
    for (int i = 0; i < count; ++i) {
      const uint32_t enlarged = EnlargePair(EnlargePair(a[i], b[i]), EnlargePair(c[i], d[i]));
      const uint32_t details = pixels[i] + 0x01000100 - enlarged;  // 256 more, so that neither is negative
      const int first = details & 0xFFFF, second = details >> 16;
      const int sum = 255 * first + weights[i] * (second - first);
      const int rounded = 257 * sum + 32768;
      out[start + i] = ToPixel(out[start + i] + ((rounded + (rounded >> 16)) >> 16) - 256);  // sum / 255
    }
  }
}

// The same without references: `enlarged` is the input as enlarged from the level above.
inline void AddInputDetail(const uint8_t* input, const uint8_t* enlarged, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) out[x] = ToPixel(out[x] + input[x] - enlarged[x]);
}

}  // namespace local_contrast
