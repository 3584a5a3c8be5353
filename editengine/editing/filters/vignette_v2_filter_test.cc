#include "editing/filters/vignette_v2_filter.h"

#include <math.h>

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

// Of a white photo only the light remains, which the distance from the centre gives.
TEST(VignetteTest, DarkensWithTheDistanceFromTheCenter) {
  const struct {
    float center_x, center_y, diameter;
  } cases[] = {{0.5f, 0.5f, 1}, {0.2f, 0.9f, 0.2f}, {1, 0, 2}, {0.3f, 0.4f, 0.61f}};
  constexpr int kWidth = 301, kHeight = 200;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.diameter);
    TestImage white(PixelBytes::kPlanar, kWidth, kHeight, 3, [](int, int, int) { return 255; });
    TestImage result(kWidth, kHeight, 3);
    ASSERT_EQ(vignette_v2_filter(white.buffer(), c.center_x, c.center_y, c.diameter, result.buffer()), 0);
    const double half_diagonal = hypot(kWidth, kHeight) / 2;
    const double band = half_diagonal * (exp(2.5 * c.diameter - 3) + 1.25) / sqrt(2);
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const double radius = hypot(x - c.center_x * kWidth, y - c.center_y * kHeight);
        const double t = std::clamp(1 - (radius - half_diagonal * c.diameter / 2) / band, 0.0, 1.0);
        const double light = 255 * pow(t * t * (3 - 2 * t), 2);
        for (int channel = 0; channel < 3; ++channel) ASSERT_NEAR(result.At(x, y, channel), light, 2.5);
      }
    }
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

TEST(VignetteTest, TakesOutColor) {
  using Color = std::vector<int>;
  const struct {
    Color color;
    int light;
    Color expected;
  } cases[] = {
      {{200, 100, 50}, 255, {201, 100, 48}}, {{128, 128, 128}, 255, {129, 127, 129}},
      {{0, 0, 0}, 255, {0, 0, 0}},           {{200, 100, 50}, 125, {108, 45, 11}},
      {{200, 100, 50}, 0, {21, 0, 0}},       {{255, 0, 0}, 0, {52, 0, 0}},
      {{0, 255, 0}, 0, {0, 32, 0}},          {{0, 0, 255}, 0, {0, 0, 66}},
  };
  for (const auto& c : cases) {
    TestImage photo(PixelBytes::kPlanar, 16, 4, 3, [&](int, int, int channel) { return c.color[channel]; });
    TestImage result(16, 4, 3);
    // In an image this small, the light is 125 at the left edge when the centre is in the middle.
    const bool is_dark = c.light == 0;
    const float center = is_dark ? 0 : 0.5f, diameter = is_dark ? 0.2f : 1;
    ASSERT_EQ(vignette_v2_filter(photo.buffer(), center, center, diameter, result.buffer()), 0);
    EXPECT_EQ(is_dark ? result.Pixel(15, 3) : result.Pixel(c.light == 125 ? 0 : 8, 1), c.expected);
  }
}

TEST(VignetteTest, RefusesWhatItCannotDarken) {
  const struct {
    int width, channels;
    float center_x, center_y, diameter;
    int status;
  } cases[] = {
      {16, 4, 0.5f, 0.5f, 1, kBoundsNotCovered}, {16, 3, 0.5f, 0.5f, 0.1f, kBelowMinimum},
      {16, 3, 0.5f, 0.5f, 2.5f, kAboveMaximum},  {16, 3, 1.5f, 0.5f, 1, kAboveMaximum},
      {16, 3, 0.5f, -0.1f, 1, kBelowMinimum},
  };
  for (const auto& c : cases) {
    TestImage photo(c.width, 2, 3), result(c.width, 2, c.channels);
    EXPECT_EQ(vignette_v2_filter(photo.buffer(), c.center_x, c.center_y, c.diameter, result.buffer()), c.status);
    EXPECT_EQ(result.At(0, 0), 7);
  }
}

}  // namespace
