#include "editing/filters/rgb_to_ycbcr.h"

#include <algorithm>

#include "editing/filters/test_image.h"
#include "editing/filters/ycbcr.h"
#include "util/pipeline.h"

namespace {

// All colours, in both directions, against the same sums in 64 bits.
TEST(YCbCrTest, IsExact) {
  constexpr int64_t kOne = 65535, kLevel = (1 << 24) - 1;
  for (int64_t a = 0; a < 256; ++a) {
    for (int64_t b = 0; b < 256; ++b) {
      for (int64_t c = 0; c < 256; ++c) {
        const int64_t r = 257 * a, g = 257 * b, b16 = 257 * c;
        const YCbCr color = ToYCbCr(a, b, c);
        ASSERT_EQ(color.y, (19595 * r + 38469 * g + 7471 * b16 + 32767) / kLevel);
        ASSERT_EQ(color.cb, (-11075 * r - 21692 * g + 32768 * b16 + 32768 * kOne - 1) / kLevel);
        ASSERT_EQ(color.cr, (32768 * r - 27459 * g - 5308 * b16 + 32768 * kOne - 1) / kLevel);

        const int64_t y = 257 * a, cb = 257 * b - 32768, cr = 257 * c - 32768;
        const auto level = [](int64_t sum) { return (std::clamp<int64_t>(sum, 0, kOne * kOne) + 32767) / kLevel; };
        const YCbCr back = {static_cast<uint16_t>(a), static_cast<uint16_t>(b), static_cast<uint16_t>(c)};
        ASSERT_EQ(RedOf(back), level(kOne * y + 61 * cb + 91880 * cr));
        ASSERT_EQ(GreenOf(back), level(kOne * y - 22544 * cb - 46792 * cr));
        ASSERT_EQ(BlueOf(back), level(kOne * y + 116128 * cb + 65 * cr));
      }
    }
  }
}

TEST(RgbToYCbCrTest, FollowsTheJpegFormula) {
  // All levels in steps of 5, with an alpha channel that doesn't matter.
  const TestImage rgb(PixelBytes::kLineInterleaved, 52 * 52, 52, 4, [](int x, int y, int c) {
    return 5 * (c == 0 ? x % 52 : c == 1 ? x / 52 : y);
  });
  TestImage ycbcr(52 * 52, 52, 3);
  buffer_t input = *rgb.buffer();
  ASSERT_EQ(rgb_to_ycbcr(&input, ycbcr.buffer()), 0);
  for (int y = 0; y < rgb.height(); ++y) {
    for (int x = 0; x < rgb.width(); ++x) {
      const double r = rgb.At(x, y, 0), g = rgb.At(x, y, 1), b = rgb.At(x, y, 2);
      ASSERT_NEAR(ycbcr.At(x, y, 0), 0.299 * r + 0.587 * g + 0.114 * b, 1);
      ASSERT_NEAR(ycbcr.At(x, y, 1), 127.5 - 0.168736 * r - 0.331264 * g + 0.5 * b, 1);
      ASSERT_NEAR(ycbcr.At(x, y, 2), 127.5 + 0.5 * r - 0.418688 * g - 0.081312 * b, 1);
    }
  }
}

TEST(RgbToYCbCrTest, RefusesOtherImages) {
  const auto convert = [](PixelBytes::Layout layout, int in_channels, int out_channels) {
    TestImage in(layout, 9, 2, in_channels, [](int, int, int) { return 128; }), out(9, 2, out_channels);
    const int status = rgb_to_ycbcr(in.buffer(), out.buffer());
    EXPECT_EQ(out.At(8, 1), status == 0 ? 128 : 7);
    return status;
  };
  EXPECT_EQ(convert(PixelBytes::kPlanar, 3, 3), 0);
  EXPECT_EQ(convert(PixelBytes::kPlanar, 2, 3), kAccessOutOfBounds);
  EXPECT_EQ(convert(PixelBytes::kPlanar, 3, 2), kAccessOutOfBounds);
  EXPECT_EQ(convert(PixelBytes::kPlanar, 3, 4), kBoundsNotCovered);
  EXPECT_EQ(convert(PixelBytes::kChunky, 3, 3), kConstraintViolated);
}

}  // namespace
