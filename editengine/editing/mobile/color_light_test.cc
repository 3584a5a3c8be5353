/*
 * Runs small synthetic photos through the shared instance and checks the corrected pixels, the
 * statistics and the failure paths. Correct chains the steps in the order they need: convert to
 * YCbCr, analyze, precompute, fill the table, look the photo up in it. The failure tests read the
 * log, so they empty it before the call under test.
 */
#include <gmock/gmock.h>

#include "editing/filters/apply_3d_lookup.h"
#include "editing/filters/rgb_to_ycbcr.h"
#include "editing/filters/test_image.h"
#include "editing/mobile/color_light_interface.h"
#include "platform/log_lines.h"
#include "util/pipeline.h"

namespace lumora_editing_mobile {
namespace {

// The standard implementation reads only the YCbCr image, so the other inputs can stay empty.
bool Analyze(const buffer_t& ycbcr, ColorLightAnalysis* analysis) {
  return GetColorLightInterface()->Analyze(PixelBytes(), buffer_t(), ycbcr, {}, analysis);
}

// Corrects a photo as the editor does.
void Correct(TestImage* photo, const PipelineParams& params, TestImage* result) {
  TestImage ycbcr(photo->width(), photo->height(), 3);
  ASSERT_EQ(rgb_to_ycbcr(photo->buffer(), ycbcr.buffer()), 0);
  ColorLightAnalysis analysis;
  ColorLightLutParams lut_params;
  // A cube of 17 levels per channel laid flat: 17 wide and 17 * 17 = 289 high, with interleaved
  // channels.
  TestImage lut(PixelBytes::kChunky, 17, 289, 3, [](int, int, int) { return 0; });
  ASSERT_TRUE(Analyze(*ycbcr.buffer(), &analysis));
  ASSERT_TRUE(GetColorLightInterface()->PreCompute(params, analysis, &lut_params));
  ASSERT_TRUE(GetColorLightInterface()->ComputeLut(lut_params, *lut.buffer()));
  ASSERT_EQ(apply_3d_lookup_planar(photo->buffer(), lut.buffer(), result->buffer()), 0);
}

TEST(ColorLightTest, MakesPhotosGrayOrLeavesThemAsTheyAre) {
  // Holds each combination of 18 levels per channel once, from 0 to 14 * 17 = 238: red repeats
  // every 18 columns, green grows from block to block and blue grows downwards.
  TestImage photo(PixelBytes::kPlanar, 18 * 18, 18, 3, [](int x, int y, int c) {
    return 14 * (c == 0 ? x % 18 : c == 1 ? x / 18 : y);
  });
  TestImage gray(18 * 18, 18, 3), same(18 * 18, 18, 3);
  PipelineParams params;
  Correct(&photo, params, &same);
  // The saturation becomes 1 + (-1) = 0, so each channel must come out as the luma of the pixel.
  params.colorStrength = -1;
  Correct(&photo, params, &gray);
  for (int y = 0; y < 18; ++y) {
    for (int x = 0; x < 18 * 18; ++x) {
      const double luma = 0.2127 * photo.At(x, y, 0) + 0.7152 * photo.At(x, y, 1) + 0.0722 * photo.At(x, y, 2);
      for (int c = 0; c < 3; ++c) {
        ASSERT_NEAR(gray.At(x, y, c), luma, 2);
        ASSERT_NEAR(same.At(x, y, c), photo.At(x, y, c), 2);
      }
    }
  }
}

TEST(ColorLightTest, TakesStatisticsOfThePhoto) {
  ColorLightAnalysis analysis;
  // Each of the four smoothing passes reaches one bin further to the left, so the black point is
  // 128 - 4 = 124. With the white point at 136 the scale is 255 / 12 and the offset -124 / 12.
  TestImage flat(PixelBytes::kPlanar, 16, 4, 3, [](int, int, int) { return 128; });
  ASSERT_TRUE(Analyze(*flat.buffer(), &analysis));
  // Smoothing spreads the one level, more to the right than to the left.
  EXPECT_FLOAT_EQ(analysis.black_point * 255, 124);
  EXPECT_FLOAT_EQ(analysis.luma_p25 * 255, 127);
  EXPECT_FLOAT_EQ(analysis.luma_median * 255, 128);
  EXPECT_FLOAT_EQ(analysis.luma_p75 * 255, 129);
  EXPECT_FLOAT_EQ(analysis.white_point * 255, 136);
  EXPECT_NEAR(analysis.share_below_mid, 0.646, 0.001);
  EXPECT_NEAR(analysis.luma_scale, 255 / 12., 1e-4);
  EXPECT_NEAR(analysis.luma_offset, -124 / 12., 1e-4);
  EXPECT_NEAR(analysis.highlight_peak, 0, 1e-6);

  // Half of the photo black with a third of the largest saturation, half white without any.
  TestImage halves(PixelBytes::kPlanar, 16, 4, 3, [](int x, int, int c) {
    return x < 8 ? (c == 0 ? 0 : c == 1 ? 170 : 128) : c == 0 ? 255 : 128;
  });
  ASSERT_TRUE(Analyze(*halves.buffer(), &analysis));
  EXPECT_EQ(analysis.black_point, 0);
  EXPECT_EQ(analysis.white_point, 1);
  // Not one half, because smoothing in place treats the two ends differently: the first pass alone
  // leaves 0.5 + 0.25 = 0.75 of the black peak but 1/3 + 2/3 = 1 of the white one.
  EXPECT_NEAR(analysis.share_below_mid, 0.3785, 0.001);
  EXPECT_GT(analysis.shadow_peak, 0.2);
  EXPECT_GT(analysis.highlight_peak, 0.2);
  EXPECT_NEAR(analysis.saturation_p95, 0.33, 0.03);
  EXPECT_NEAR(analysis.shadow_saturation_p999, 0.35, 0.03);
}

TEST(ColorLightTest, KeepsTheOldStatisticsWhenCountingFails) {
  ColorLightAnalysis analysis;
  analysis.valid = true;
  analysis.luma_median = 0.7f;
  TestImage two_planes(7, 7, 2);
  const struct {
    buffer_t ycbcr;
    const char* message;
  } cases[] = {{{}, "Invalid ycbcr image."},
               {*two_planes.buffer(), "Morvane filter image_histogram failed with code -4."}};
  for (const auto& c : cases) {
    // Drops earlier lines, so that the last one found below comes from this call.
    platform::TakeLogLines();
    EXPECT_FALSE(Analyze(c.ycbcr, &analysis));
    EXPECT_THAT(platform::TakeLogLines().back().text, testing::HasSubstr(c.message));
    EXPECT_TRUE(analysis.valid);
    EXPECT_EQ(analysis.luma_median, 0.7f);
  }
}

TEST(ColorLightTest, RefusesAPlanarTable) {
  // Has the right number of entries, but its channels lie in separate planes instead of
  // interleaved.
  TestImage planar(17, 289, 3);
  platform::TakeLogLines();
  EXPECT_FALSE(GetColorLightInterface()->ComputeLut({}, *planar.buffer()));
  EXPECT_THAT(platform::TakeLogLines().back().text,
              testing::HasSubstr("color_correction_3dlut_generator failed with error code: -8."));
}

TEST(ColorLightTest, ComparesWhatTheTableDependsOn) {
  PipelineParams a, b;
  // Pop takes no part in the comparison, and 0.0009 is still within the tolerance while 0.001 is
  // not.
  b.popStrength = 1;
  b.lightStrength = 0.0009f;
  EXPECT_TRUE(ColorLightParamsEqual(a, b));
  b.lightStrength = 0.001f;
  EXPECT_FALSE(ColorLightParamsEqual(a, b));
  b = a;
  b.saturationDeepBlue = 0.1f;
  EXPECT_FALSE(ColorLightParamsEqual(a, b));
}

}  // namespace
}  // namespace lumora_editing_mobile
