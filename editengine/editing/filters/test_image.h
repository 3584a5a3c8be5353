#pragma once

#include <gtest/gtest.h>

#include "util/pixel_bytes.h"

// An 8-bit image for tests. `level_at(x, y, c)` says what it holds.
class TestImage : public PixelBytes {
 public:
  template <class LevelAt>
  TestImage(Layout layout, int width, int height, int channels, const LevelAt& level_at) : PixelBytes(layout) {
    EXPECT_TRUE(InitFromDimensions(width, height, channels, 1, 32));
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        for (int c = 0; c < channels; ++c) *ElementAt<uint8_t>(*buffer(), x, y, c) = level_at(x, y, c);
      }
    }
  }
  // A result, with the level 7 everywhere so far.
  TestImage(int width, int height, int channels)
      : TestImage(kPlanar, width, height, channels, [](int, int, int) { return 7; }) {}

  int At(int x, int y, int c = 0) const { return *ElementAt<uint8_t>(*buffer(), x, y, c); }
  std::vector<int> Pixel(int x, int y) const {
    std::vector<int> levels;
    for (int c = 0; c < channels(); ++c) levels.push_back(At(x, y, c));
    return levels;
  }
};
