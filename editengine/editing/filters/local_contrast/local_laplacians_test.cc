#include "editing/filters/local_contrast/local_laplacians.h"

#include <gmock/gmock.h>
#include <stdlib.h>

#include "editing/filters/local_contrast/add_detail.h"
#include "editing/filters/local_contrast/local_laplacians_pop.h"
#include "platform/log_lines.h"
#include "util/pipeline.h"

namespace local_contrast {
namespace {

using testing::ElementsAre;

constexpr int kWidth = 301, kHeight = 223;

// Waves of growing length with noise, and a bright square.
std::vector<uint8_t> TestImage() {
  std::vector<uint8_t> image;
  uint32_t random = 1;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      random = random * 1664525 + 1013904223;
      const bool bright = x > 200 && y > 50 && y < 150;
      image.push_back(x * x / 40 % 64 + y / 2 + (random >> 28) + (bright ? 70 : 0));
    }
  }
  return image;
}

buffer_t View(std::vector<uint8_t>& pixels, int width, int height) {
  return MakeBuffer(pixels.data(), {width, height}, {0, 1});
}

std::vector<uint8_t> Filter(int remapping_level, int levels, float alpha, float beta, std::vector<uint8_t> image) {
  std::vector<uint8_t> filtered(image.size());
  buffer_t input = View(image, kWidth, kHeight), result = View(filtered, kWidth, kHeight);
  EXPECT_EQ(FindLocalLaplacians(remapping_level, levels)(&input, kWidth, kHeight, 10, 0.4f, alpha, beta, &result), 0);
  return filtered;
}

TEST(LocalLaplaciansTest, ChangesOnlyWhatIsRemapped) {
  const std::vector<uint8_t> image = TestImage();
  int variants = 0;
  for (int levels = 0; levels <= 11; ++levels) {
    for (int remapping_level = -1; remapping_level <= 6; ++remapping_level) {
      if (!FindLocalLaplacians(remapping_level, levels)) continue;
      ++variants;
      SCOPED_TRACE(testing::Message() << remapping_level << " of " << levels);

      // Without remapping it puts the image together again.
      const std::vector<uint8_t> same = Filter(remapping_level, levels, 1, 1, image);
      int difference = 0;
      for (size_t i = 0; i < image.size(); ++i) difference = std::max(difference, abs(same[i] - image[i]));
      EXPECT_LE(difference, 3);

      // An even grey lies between two references, whose tables lose fractions.
      const struct { uint8_t before, after; } greys[] = {{0, 0}, {37, 36}, {128, 127}, {200, 199}, {255, 255}};
      for (const auto& grey : greys) {
        const std::vector<uint8_t> even(image.size(), grey.before);
        const uint8_t expected = remapping_level == 0 ? grey.after : grey.before;
        EXPECT_EQ(Filter(remapping_level, levels, 2, 1.5f, even), std::vector<uint8_t>(image.size(), expected));
      }
    }
  }
  EXPECT_EQ(variants, 25);
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

TEST(LocalLaplaciansTest, RemapsAroundEachReference) {
  Remapping remapping;
  ASSERT_EQ(remapping.Init(10, 0.4f, 2, 1.5f), 0);
  std::vector<int> middle;
  for (int i = 0; i < 256; i += 16) middle.push_back(remapping.Remapped(i)[5]);
  EXPECT_THAT(middle, ElementsAre(0, 4, 28, 55, 82, 104, 121, 133, 139, 141, 144, 153, 166, 184, 208, 236));
  const struct {
    int intensity, reference, remapped;
  } ends[] = {{10, 0, 0},    {11, 0, 1},    {204, 0, 255}, {248, 9, 254},
              {254, 9, 254}, {255, 9, 255}, {85, 3, 85},   {170, 6, 170}};
  for (const auto& c : ends) EXPECT_EQ(remapping.Remapped(c.intensity)[c.reference], c.remapped) << c.intensity;
}

TEST(LocalLaplaciansTest, EnlargesAndAddsDetail) {
  for (int covering = 0; covering < 256; ++covering) {
    for (int beside = 0; beside < 256; ++beside) {
      ASSERT_EQ(Enlarge(covering, beside), Blend(covering, beside, 64)) << covering << ", " << beside;
    }
  }

  // Four pixels of the level above, around column 7 and row 4.
  uint8_t pixels[] = {0, 40, 250, 0, 200, 10};
  const PyramidLevel above = {{2, 4}, {1, 2}, 1, 3, pixels, {}};
  uint8_t scratch[3], out;
  EnlargeRow(above, 4, {7, 7}, scratch, &out);
  EXPECT_EQ(out, 137);

  // What two references make of a pixel of intensity 100, and of everything above it.
  Remapping remapping;
  ASSERT_EQ(remapping.Init(10, 0.4f, 2, 1.5f), 0);
  const int pixel_size = remapping.pixel_size(), first = remapping.Find(100).first;
  const struct {
    uint8_t pixel[2], above[2], enlarged, result;
  } cases[] = {
      {{120, 90}, {110, 100}, 50, 49},
      {{100, 100}, {120, 130}, 101, 76},
      {{120, 120}, {100, 100}, 250, 255},
      {{100, 100}, {120, 120}, 15, 0},
  };
  for (const auto& c : cases) {
    const uint8_t input = 100;
    std::vector<uint8_t> pixel(pixel_size), row_above(2 * pixel_size);
    std::copy_n(c.pixel, 2, &pixel[first]);
    for (int x = 0; x < 2; ++x) std::copy_n(c.above, 2, &row_above[x * pixel_size + first]);
    out = c.enlarged;
    AddDetail(
        &input, remapping, [&](int) { return pixel.data(); }, &row_above[pixel_size], pixel_size, false, 1, &out);
    EXPECT_EQ(out, c.result);
  }
}

TEST(LocalLaplaciansTest, ComputesAPartFromItsSurroundings) {
  std::vector<uint8_t> image = TestImage();
  const struct {
    int remapping_level, levels;
    Range x, y;  // what it reads for the columns 37 to 56 and the rows 100 to 119
  } cases[] = {{0, 1, {37, 56}, {100, 119}},
               {0, 2, {34, 59}, {98, 121}},
               {0, 4, {16, 71}, {80, 135}},
               {2, 7, {0, 300}, {0, 222}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.levels);
    std::vector<uint8_t> part(20 * 20);
    buffer_t result = View(part, 20, 20);
    result.min[0] = 37, result.min[1] = 100;
    // In memory of its own, so that reading beyond it is noticed.
    std::vector<uint8_t> pixels(c.x.size() * c.y.size());
    buffer_t needed = View(pixels, c.x.size(), c.y.size());
    needed.min[0] = c.x.first, needed.min[1] = c.y.first;
    const buffer_t whole = View(image, kWidth, kHeight);
    ASSERT_TRUE(CopyBufferContents(&whole, &needed));
    const auto filter = [&] {
      return FindLocalLaplacians(c.remapping_level, c.levels)(&needed, kWidth, kHeight, 10, 0.4f, 2, 1.5f, &result);
    };
    ASSERT_EQ(filter(), 0);
    const std::vector<uint8_t> expected = Filter(c.remapping_level, c.levels, 2, 1.5f, image);
    for (int y = 0; y < 20; ++y) {
      for (int x = 0; x < 20; ++x) ASSERT_EQ(part[y * 20 + x], expected[(y + 100) * kWidth + x + 37]) << x << ", " << y;
    }
    --needed.extent[1];
    EXPECT_EQ(filter(), kAccessOutOfBounds);
  }
}

// The deeper the pyramid, the further from a part of the result it reads. Refused an image of one row, it says how far.
template <class Filter>
std::string Reach(const Filter& filter) {
  std::vector<uint8_t> pixels(256);
  buffer_t input = View(pixels, 8, 1), result = View(pixels, 4, 16);
  platform::TakeLogLines();
  EXPECT_EQ(filter(&input, &result), kAccessOutOfBounds);
  return platform::TakeLogLines()[0].text;
}

TEST(LocalLaplaciansTest, TakesTheVariantForTheSize) {
  const struct {
    int width, height, levels;
  } cases[] = {{5, 51, 1},      {4, 64, 2},      {640, 480, 7},   {1024, 1023, 7},  {1920, 1080, 8},
               {1366, 3070, 8}, {2048, 2048, 9}, {4000, 3000, 9}, {4096, 4096, 10}, {30000, 20000, 10}};
  for (const auto& c : cases) {
    const std::string expected = Reach([&](buffer_t* input, buffer_t* result) {
      return FindLocalLaplacians(0, c.levels)(input, c.width, c.height, 10, 0.4f, 2, 1.5f, result);
    });
    const std::string reach = Reach([&](buffer_t* input, buffer_t* result) {
      return extern_local_laplacians(input, c.width, c.height, 10, 0.4f, 2, 1.5f, 7, result);
    });
    EXPECT_EQ(reach, expected) << c.width << " x " << c.height;
  }

  std::vector<uint8_t> image = TestImage(), filtered(image.size());
  buffer_t input = View(image, kWidth, kHeight), result = View(filtered, kWidth, kHeight);
  for (const int offset : {4, 5}) {
    EXPECT_EQ(extern_local_laplacians(&input, kWidth, kHeight, 10, 0.4f, 2, 1.5f, offset, &result), 0);
    EXPECT_EQ(filtered, Filter(5 - offset, 6, 2, 1.5f, image));
  }
}

}  // namespace
}  // namespace local_contrast
