#include "editing/filters/color_histograms.h"

#include <gmock/gmock.h>

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

struct Histograms {
  int32_t bins[3][256];
  buffer_t view = MakeBuffer(&bins[0][0], {256, 3}, {0, 1});
  // The bins that hold something, with their counts.
  std::vector<std::pair<int, int>> Row(int number) const {
    std::vector<std::pair<int, int>> row;
    for (int i = 0; i < 256; ++i) {
      if (bins[number][i] != 0) row.push_back({i, bins[number][i]});
    }
    return row;
  }
};

// Grey from 100 up, but for some columns.
TestImage Photo() {
  return {PixelBytes::kPlanar, 20, 10, 3, [](int x, int, int c) {
            const int colors[][3] = {{60, 255, 0}, {61, 255, 0}, {39, 107, 157}, {178, 107, 157}, {38, 107, 157}};
            return x < 5 ? colors[x][c] : c == 0 ? 100 + x : 128;
          }};
}

TEST(ColorHistogramsTest, CountsLevels) {
  TestImage photo = Photo();
  Histograms histograms;
  ASSERT_EQ(image_histogram(photo.buffer(), 7, 9, &histograms.view), 0);
  EXPECT_THAT(histograms.Row(0), ElementsAre(Pair(38, 9), Pair(39, 9), Pair(60, 9), Pair(61, 9), Pair(105, 9),
                                             Pair(106, 9), Pair(178, 9)));
  EXPECT_THAT(histograms.Row(1), ElementsAre(Pair(107, 27), Pair(128, 18), Pair(255, 18)));
  EXPECT_THAT(histograms.Row(2), ElementsAre(Pair(0, 18), Pair(128, 18), Pair(157, 27)));
  EXPECT_EQ(image_histogram(photo.buffer(), 21, 9, &histograms.view), kAccessOutOfBounds);
}

TEST(ColorHistogramsTest, MeasuresSaturation) {
  TestImage photo = Photo(), all(20, 10, 1), shadows(20, 10, 1);
  ASSERT_EQ(saturation_from_ycbcr(photo.buffer(), all.buffer()), 0);
  ASSERT_EQ(shadows_saturation_from_ycbcr(photo.buffer(), shadows.buffer()), 0);
  const struct {
    int x, all, shadows;
  } cases[] = {
      {0, 255, 255},               // more than can be, in the dark
      {1, 255, 0},   {2, 71, 71},  // 2 x the distance of (-20.5, 29.5)
      {3, 71, 0},    {7, 1, 0},    // no level is exactly grey
  };
  for (const auto& c : cases) {
    EXPECT_EQ(all.At(c.x, 9), c.all);
    EXPECT_EQ(shadows.At(c.x, 9), c.shadows);
  }
  Histograms histogram;
  ASSERT_EQ(single_channel_image_histogram(all.buffer(), 20, 10, &histogram.view), 0);
  EXPECT_THAT(histogram.Row(0), ElementsAre(Pair(1, 150), Pair(71, 30), Pair(255, 20)));
  ASSERT_EQ(single_channel_image_histogram(all.buffer(), 0, 10, &histogram.view), 0);
  EXPECT_THAT(histogram.Row(0), ElementsAre());
}

TEST(ColorHistogramsTest, CountsSkinInABox) {
  TestImage photo = Photo();
  const struct {
    int x, y, width, height;
    int dark_skin, bright_skin;  // columns 2 and 3; column 4 is too dark
  } cases[] = {
      {0, 0, 20, 10, 10, 10}, {-5, 4, 8, 100, 6, 0}, {3, 2, 1, 1, 0, 1}, {2'000'000'000, 0, 2'000'000'000, 1, 0, 0},
      {3, -50, 1, 3, 0, 1},  // above the photo: the first row
      {2, 5, -1, 1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.x);
    Histograms histograms;
    ASSERT_EQ(skin_tone_histogram(photo.buffer(), c.x, c.y, c.width, c.height, &histograms.view), 0);
    EXPECT_EQ(histograms.bins[0][39], c.dark_skin);
    EXPECT_EQ(histograms.bins[0][178], c.bright_skin);
    EXPECT_EQ(histograms.bins[0][38], 0);
    EXPECT_EQ(histograms.bins[1][71], c.dark_skin + c.bright_skin);
  }
}

}  // namespace
