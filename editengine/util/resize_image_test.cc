#include "util/resize_image.h"

#include <gtest/gtest.h>
#include <math.h>
#include <string.h>

#include "util/pipeline.h"
#include "util/pixel_bytes.h"

namespace {

constexpr PixelBytes::Layout kLayouts[] = {PixelBytes::kChunky, PixelBytes::kPlanar, PixelBytes::kLineInterleaved};

int Resize(PixelBytes* from, PixelBytes* to) {
  return resize_image_bilinear(from->buffer(), from->width(), from->height(), from->channels(), to->width(),
                               to->height(), to->channels(), to->buffer());
}

// A plane through the corner pixels, which coincide, is the same plane at every size.
TEST(ResizeTest, KeepsAffineImages) {
  const struct { int width, height; } sizes[] = {{40, 30}, {97, 61}, {41, 29}, {13, 8}, {3, 2}, {1, 1}, {200, 3}};
  const auto plane = [](double x, double y, int c) { return 10 + 3 * x + 4 * y - 5 * c; };
  for (const auto from_layout : kLayouts) {
    PixelBytes from(from_layout);
    ASSERT_TRUE(from.InitFromDimensions(40, 30, 3, 1, 32));
    for (int c = 0; c < 3; ++c) {
      for (int y = 0; y < 30; ++y) {
        for (int x = 0; x < 40; ++x) *ElementAt<uint8_t>(*from.buffer(), x, y, c) = plane(x, y, c);
      }
    }
    for (const auto to_layout : kLayouts) {
      for (const auto& size : sizes) {
        PixelBytes to(to_layout);
        ASSERT_TRUE(to.InitFromDimensions(size.width, size.height, 4, 1, 32));
        ASSERT_EQ(Resize(&from, &to), 0);
        for (int y = 0; y < size.height; ++y) {
          for (int x = 0; x < size.width; ++x) {
            for (int c = 0; c < 4; ++c) {
              const double expected =
                  c == 3 ? 255
                         : plane(x * 39. / std::max(size.width - 1, 1), y * 29. / std::max(size.height - 1, 1), c);
              ASSERT_LE(abs(*ElementAt<uint8_t>(*to.buffer(), x, y, c) - lround(expected)), size.width == 40 ? 0 : 1)
                  << size.width << " x " << size.height << " at " << x << ", " << y << ", " << c;
            }
          }
        }
      }
    }
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

TEST(ResizeTest, InterpolatesInSteps) {
  PixelBytes from, to;
  ASSERT_TRUE(from.InitFromDimensions(640, 1, 1, 1, 32) && to.InitFromDimensions(100, 1, 1, 1, 32));
  for (int x = 0; x < 640; ++x) from.buffer()->host[x] = x % 2 * 255;
  ASSERT_EQ(Resize(&from, &to), 0);
  EXPECT_EQ(to.buffer()->host[1], 115);   // between columns 6 and 7
  EXPECT_EQ(to.buffer()->host[99], 254);  // between columns 638 and 639
}

TEST(ResizeTest, TakesLongImages) {
  PixelBytes from, to;
  ASSERT_TRUE(from.InitFromDimensions(120'000, 1, 1, 1, 32) && to.InitFromDimensions(60'000, 1, 1, 1, 32));
  for (int x = 0; x < 120'000; ++x) from.buffer()->host[x] = x / 500;
  ASSERT_EQ(Resize(&from, &to), 0);
  for (int x = 0; x < 60'000; ++x) ASSERT_NEAR(to.buffer()->host[x], x / 250., 1);
}

TEST(ResizeTest, ComputesAWindowOfTheResult) {
  PixelBytes from, whole;
  ASSERT_TRUE(from.InitFromDimensions(50, 40, 3, 1, 32) && whole.InitFromDimensions(70, 90, 3, 1, 32));
  for (int i = 0; i < from.buffer()->stride[3]; ++i) from.buffer()->host[i] = i * i >> 4;
  ASSERT_EQ(Resize(&from, &whole), 0);

  uint8_t pixels[20 * 30];
  buffer_t window = MakeBuffer(pixels, {20, 30, 1}, {0, 1, 2});
  window.min[0] = 45, window.min[1] = 33, window.min[2] = 1;
  const auto resize = [&](buffer_t* input) { return resize_image_bilinear(input, 50, 40, 3, 70, 90, 3, &window); };
  // The pixels between which those of the window lie.
  buffer_t needed = *from.buffer();
  needed.min[0] = 45 * 49 / 69, needed.extent[0] = 64 * 49 / 69 + 2 - needed.min[0];
  needed.min[1] = 33 * 39 / 89, needed.extent[1] = 62 * 39 / 89 + 2 - needed.min[1];
  needed.min[2] = 1, needed.extent[2] = 1;
  needed.host = ElementAt<uint8_t>(*from.buffer(), needed.min[0], needed.min[1], needed.min[2]);
  ASSERT_EQ(resize(&needed), 0);
  for (int y = 33; y < 63; ++y) {
    for (int x = 45; x < 65; ++x) {
      ASSERT_EQ(*ElementAt<uint8_t>(window, x, y, 1), *ElementAt<uint8_t>(*whole.buffer(), x, y, 1));
    }
  }
  // With a column, row or channel less it would read outside.
  for (int d = 0; d < 3; ++d) {
    buffer_t less = needed;
    --less.extent[d];
    EXPECT_EQ(resize(&less), kAccessOutOfBounds);
  }
}

}  // namespace
