#pragma once

#include "editing/filters/local_contrast/pyramid.h"
#include "editing/filters/local_contrast/remapping.h"
#include "util/blend.h"

// The rows of the local Laplacian filter's output: a Laplacian pyramid is collapsed, from its top down. Each pixel of
// it lies between those that two neighbouring references make of the image.
//
// `Row` is what all references make of a row: a function that gives the address of a column's pixel, in which each
// reference has a byte.

namespace local_contrast {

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
// between a pixel and the enlarged level above. `above` is the pixel of that level that covers the first one; it stands
// in a row that is already enlarged vertically. `odd` says that the first pixel's own column is odd.
template <class Row>
void AddDetail(const uint8_t* input, const Remapping& remapping, Row row, const uint8_t* above, int pixel_size,
               bool odd, int width, uint8_t* out) {
  // First what the two references of each pixel make of it is collected. The rest is then arithmetic on vectors.
  constexpr int kBlock = 128;
  uint8_t pixels[2 * kBlock], covering[2 * kBlock], beside[2 * kBlock], weights[kBlock];
  for (int start = 0; start < width; start += kBlock) {
    const int count = std::min(kBlock, width - start);
    for (int i = 0; i < count; ++i) {
      const int x = start + i + odd;
      const Remapping::Place place = remapping.Find(input[start + i]);
      const uint8_t* const values = above + (x >> 1) * pixel_size + place.first;
      std::copy_n(row(start + i) + place.first, 2, &pixels[2 * i]);
      std::copy_n(values, 2, &covering[2 * i]);
      std::copy_n(values + (x & 1 ? pixel_size : -pixel_size), 2, &beside[2 * i]);
      weights[i] = place.weight;
    }
    for (int i = 0; i < count; ++i) {
      const auto detail = [&](int k) { return pixels[k] - Enlarge(covering[k], beside[k]); };
      const int first = detail(2 * i), second = detail(2 * i + 1);
      const int sum = 255 * (out[start + i] + first) + weights[i] * (second - first);
      out[start + i] = DivideBy255(std::clamp(sum, 0, 255 * 255));
    }
  }
}

// The same without references: `enlarged` is the input as enlarged from the level above.
inline void AddInputDetail(const uint8_t* input, const uint8_t* enlarged, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) out[x] = std::clamp(out[x] + input[x] - enlarged[x], 0, 255);
}

}  // namespace local_contrast
