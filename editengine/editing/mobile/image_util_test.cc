#include "editing/mobile/image_util.h"

#include <gtest/gtest.h>

namespace lumora_editing_mobile {
namespace {

TEST(ImageUtilTest, ComputesThumbnailSizes) {
  const struct {
    int width, height, max_width, max_height, new_width, new_height;
  } kCases[] = {{4000, 3000, 800, 800, 800, 600},
                {640, 480, 800, 800, 640, 480},
                {1000, 500, 0, 250, 500, 250},
                {3000, 1, 800, 800, 0, 0},
                {0, 480, 800, 800, 0, 0}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.width);
    int width = 0, height = 0;
    ASSERT_EQ(ComputeThumbnailSize(c.width, c.height, c.max_width, c.max_height, &width, &height), c.new_height != 0);
    if (c.new_height == 0) continue;
    EXPECT_EQ(width, c.new_width);
    EXPECT_EQ(height, c.new_height);
  }
}

TEST(ImageUtilTest, PacksAnyImageAsRgba) {
  for (const int channels : {1, 2, 3, 4}) {
    SCOPED_TRACE(channels);
    PixelBytes image, rgba(PixelBytes::kChunky);
    ASSERT_TRUE(image.InitFromDimensions(3, 2, channels, 1, 32));
    for (int i = 0; i < 6 * channels; ++i) *ElementAt<uint8_t>(*image.buffer(), i % 3, i / 3 % 2, i / 6) = i;
    ASSERT_EQ(PackedChunkyRGBAPixelBytesFromPixelBytes(*image.buffer(), &rgba), channels != 2);
    if (channels == 2) continue;
    for (int i = 0; i < 24; ++i) {
      const int pixel = i / 4, channel = i % 4;
      const int expected = channel == 3 && channels != 4 ? 255 : pixel + (channels == 1 ? 0 : 6 * channel);
      EXPECT_EQ(rgba.buffer()->host[i], expected) << i;
    }
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
