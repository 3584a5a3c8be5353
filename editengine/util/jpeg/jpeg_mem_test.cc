#include "util/jpeg/jpeg_mem.h"

#include <gmock/gmock.h>

#include "util/jpeg/decode_jpeg.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// 16 x 16 pixels of one colour.
std::string CompressColor(const std::string& pixel, int format, bool progressive = false, std::string_view xmp = {}) {
  std::string pixels;
  for (int i = 0; i < 256; ++i) pixels += pixel;
  return CompressJpegToString(reinterpret_cast<const uint8_t*>(pixels.data()), 16, 16, format, 90, progressive, xmp);
}

TEST(JpegMemTest, KeepsTheColorsOfEveryFormat) {
  struct {
    int format;
    std::string pixel;
    std::vector<int> rgb;
  } cases[] = {
      {kJpegGray, "\x50", {80, 80, 80}},
      {kJpegRgb, "\x1e\x78\xc8", {30, 120, 200}},
      {kJpegRgba, "\x1e\x78\xc8\x07", {30, 120, 200}},
      {kJpegAbgr, "\x07\xc8\x78\x1e", {30, 120, 200}},
  };
  for (const auto& [format, pixel, rgb] : cases) {
    for (const bool progressive : {false, true}) {
      const DecodedJpeg jpeg(CompressColor(pixel, format, progressive));
      EXPECT_EQ(jpeg.is_progressive, progressive);
      EXPECT_EQ(jpeg.components, format == kJpegGray ? 1 : 3);
      EXPECT_EQ(jpeg.dpi, 300);
      EXPECT_THAT(jpeg.app1, IsEmpty());
      for (int c = 0; c < 3; ++c) EXPECT_NEAR(jpeg.Pixel(7, 9)[c], rgb[c], 2) << format;
    }
  }
}

// An image of noise, with rows apart and a file larger than the buffer through which it goes.
TEST(JpegMemTest, WritesFilesOfAnySize) {
  constexpr int kSide = 1600, kStride = kSide + 5;
  std::vector<uint8_t> noise(kStride * kSide);
  uint32_t state = 1;
  for (uint8_t& level : noise) level = (state = state * 1664525 + 1013904223) >> 24;
  JpegCompressParams params;
  params.srcdata = noise.data();
  params.width = params.height = kSide;
  params.stride = kStride;
  params.format = kJpegGray;
  params.quality = 100;
  std::string file = "something older";
  ASSERT_TRUE(CompressJpeg(&params, &file));
  EXPECT_GT(file.size(), size_t{1} << 21);
  const DecodedJpeg jpeg(file);
  int largest_difference = 0;
  for (int i = 0; i < kSide * kSide; ++i) {
    largest_difference = std::max(largest_difference, abs(jpeg.rgb[3 * i] - noise[i / kSide * kStride + i % kSide]));
  }
  EXPECT_LE(largest_difference, 2);
}

TEST(JpegMemTest, CarriesXmp) {
  const std::string packet(100, 'p');
  EXPECT_THAT(DecodedJpeg(CompressColor("x", kJpegGray, false, packet)).app1,
              ElementsAre(std::string("http://ns.adobe.com/xap/1.0/\0", 29) + packet));
}

TEST(JpegMemTest, GivesNothingWhenItFails) {
  const std::vector<uint8_t> pixels(70000);
  EXPECT_EQ(CompressJpegToString(pixels.data(), 70000, 1, kJpegGray, 90, false, {}), "");
  EXPECT_EQ(CompressJpegToString(pixels.data(), 1, 0, kJpegGray, 90, false, {}), "");
  EXPECT_EQ(CompressColor("x", kJpegGray, false, std::string(65505, 'p')), "");
  EXPECT_NE(CompressColor("x", kJpegGray, false, std::string(65504, 'p')), "");
}

}  // namespace
