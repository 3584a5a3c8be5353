#pragma once

#include "editing/filters/local_contrast/pyramid.h"
#include "editing/filters/local_contrast/remapping.h"
#include "util/blend.h"

// The rows of the local Laplacian filter's output. What the filter sees at a pixel lies between what two neighbouring
// references make of the image. The two are computed together, in the bytes of a word: a pair.
//
// What all references make of a row has pixels with a byte for each of them. `Row` is such a row: a function that gives
// the address of a pixel by its column.

namespace local_contrast {

inline uint16_t PairAt(const uint8_t* values) { return values[0] | values[1] << 8; }

inline void EnlargePairs(const uint16_t* covering, const uint16_t* beside, int count, uint16_t* enlarged) {
  const auto *a = reinterpret_cast<const uint8_t*>(covering), *b = reinterpret_cast<const uint8_t*>(beside);
  auto* __restrict const out = reinterpret_cast<uint8_t*>(enlarged);
  for (int i = 0; i < 2 * count; ++i) out[i] = Enlarge(a[i], b[i]);
}

inline uint8_t ToPixel(int value) { return std::clamp(value, 0, 255); }

// The top of the pyramid: the pixels themselves.
template <class Row>
void ComputeTop(const uint8_t* input, const Remapping& remapping, Row row, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) {
    const Remapping::Place place = remapping.Find(input[x]);
    const uint8_t* const values = row(x) + place.first;
    out[x] = Blend(values[0], values[1], place.weight);
  }
}

// Below it: `out` holds the row as enlarged from the level above and receives its detail, which is the difference
// between a pixel and the enlarged level above. `above` has the pixels of that level, already enlarged vertically, from
// the column before the one that covers the first pixel; `odd` says that this pixel's own column is odd.
template <class Row, class Size>
void AddDetail(const uint8_t* input, const Remapping& remapping, Row row, const uint8_t* above, Size pixel_size,
               bool odd, int width, uint8_t* out) {
  // First all pairs are collected. The rest is then arithmetic on vectors.
  constexpr int kBlock = 128;
  uint16_t pixels[kBlock], covering[kBlock], beside[kBlock], enlarged[kBlock];
  uint8_t weights[kBlock];
  for (int start = 0; start < width; start += kBlock) {
    const int count = std::min(kBlock, width - start);
    const auto collect = [&](int i, int step) {
      const Remapping::Place place = remapping.Find(input[start + i]);
      pixels[i] = PairAt(row(start + i) + place.first);
      covering[i] = PairAt(above + place.first);
      beside[i] = PairAt(above + place.first + step);
      weights[i] = place.weight;
    };
    for (int i = -odd; i < count; i += 2) {
      above += pixel_size;
      if (i >= 0) collect(i, -pixel_size);
      if (i + 1 < count) collect(i + 1, pixel_size);
    }
    if (odd) above -= pixel_size;  // it covers the first pixel of the next block, too
    EnlargePairs(covering, beside, count, enlarged);
    for (int i = 0; i < count; ++i) {
      // 256 more, so that neither is negative
      const int first = (pixels[i] & 0xFF) + 256 - (enlarged[i] & 0xFF);
      const int second = (pixels[i] >> 8) + 256 - (enlarged[i] >> 8);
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
