#include "network_detectors/vbf/BitImage.h"

#include <gtest/gtest.h>

#include "images/eim/TestImages.h"
#include "network_detectors/vbf/Library.h"

TEST(vbf_BitImage, TellsWhatIsBrighterThanItsSurroundings) {
  vbf_initLib();
  const eim_ByteImage image = eim_testNoise<eim_ByteImage>(19, 70);
  // The mean over a square around a pixel.
  const auto mean = [&](int32 xA, int32 yA, int32 radiusA) {
    double sum = 0;
    for (int32 y = yA - radiusA; y <= yA + radiusA; ++y) {
      for (int32 x = xA - radiusA; x <= xA + radiusA; ++x) sum += image.rect().inside(x, y) ? image.row(y)[x] : 0;
    }
    return sum / (2 * radiusA + 1) / (2 * radiusA + 1);
  };
  for (const auto& [outer, inner] : {std::pair(1, 0), {4, 2}}) {
    constexpr int32 kBorderWidth = 3, kBorderHeight = 5;
    vbf_BitImage bits;
    bits.create(image, {outer, inner}, kBorderWidth, kBorderHeight);
    ASSERT_EQ(bits.width(), 25);
    ASSERT_EQ(bits.height(), 80);
    for (int32 row = 0; row < 80; ++row) {
      uint32 words[23];
      bits.window(row, 2, 25, words);
      for (int32 i = 0; i < 23 * 32; ++i) {
        const int32 x = 2 + i / 32 - kBorderWidth, y = row + i % 32 - kBorderHeight;
        const bool isBright = image.rect().inside(x, y) && mean(x, y, inner) > mean(x, y, outer);
        ASSERT_EQ(words[i / 32] >> i % 32 & 1, isBright) << x << ", " << y;
      }
    }
  }
}
