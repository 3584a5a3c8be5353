/*
 * Checks the slider mathematics against values worked out by hand, mostly in tables of cases that
 * vary one statistic or slider position. The first group covers levels, saturation and the tone
 * curve, and compares the colour table with the path for single colours. The second covers the
 * automatic values, the search for good skin tones, the measuring of faces and the refusal of
 * invalid statistics. Most tests start from Photo() and change only the fields they are about.
 */
#include "editing/mobile/color_smart_sliders_util.h"

#include <gmock/gmock.h>
#include <math.h>

#include "editing/filters/test_image.h"
#include "editing/mobile/color_light_interface.h"
#include "platform/log_lines.h"

namespace lumora_editing_mobile {
namespace {

using lumora_editing_filters::ChromaGain;
using lumora_editing_filters::ChromaOf;
using lumora_editing_filters::LumaOf;
using lumora_editing_filters::Rgb;

// A photo whose tones neither begin at black nor reach white.
ColorLightAnalysis Photo() {
  ColorLightAnalysis analysis;
  analysis.valid = true;
  // Both gaps are 0.1, so either way the first part of the slider ends at 0.3 with a slope of 3.
  analysis.black_point = 0.1f;
  analysis.white_point = 0.9f;
  analysis.shadow_peak = 0.5f;
  analysis.highlight_peak = 0.5f;
  analysis.shadow_saturation_p999 = 0.4f;
  return analysis;
}

TEST(SmartSlidersTest, StretchAndBendTheTones) {
  // For a light of 0.5 the shadows rise between 0.3 and 0.65, which gives 0.8 * 0.2 / 0.35 =
  // 0.45714, and the compression is 0.5 * 0.2 / 0.7 = 0.14286. For -0.5 the compression ends at
  // 0.58, hence 0.2 / 0.28 = 0.71429. The second row is too small to count as light.
  const struct {
    float light, black_level, white_level, shadow_boost, highlight_compression, brightness_gain;
  } cases[] = {
      {0, 0, 1, 0, 0, 1},
      {0.00009f, 0, 1, 0, 0, 1},
      {0.2f, 0.04f, 0.93333f, 0, 0, 1},
      {0.5f, 0.1f, 0.9f, 0.45714f, 0.14286f, 1},
      {1, 0.1f, 0.9f, 0.8f, 0.5f, 1.4f},
      {-0.2f, 0.06667f, 0.96f, 0, 0, 1},
      {-0.5f, 0.1f, 0.95f, 0, 0.71429f, 1},
      {-1, 0.1f, 2.1375f, 0.5f, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.light);
    ColorLightLutParams params;
    ASSERT_TRUE(PreComputeStandard(Photo(), c.light, 0, &params));
    EXPECT_NEAR(params.black_level, c.black_level, 1e-5);
    EXPECT_NEAR(params.white_level, c.white_level, 1e-5);
    EXPECT_NEAR(params.tone.shadow_boost, c.shadow_boost, 1e-5);
    EXPECT_NEAR(params.tone.highlight_compression, c.highlight_compression, 1e-5);
    EXPECT_NEAR(params.tone.brightness_gain, c.brightness_gain, 1e-5);
    const auto& stretch = params.correction;
    // Whatever the levels are, the stretch must send the black level to 0 and the white level to
    // 1.
    EXPECT_NEAR(stretch.initial_lift + stretch.initial_gain * c.black_level, 0, 1e-5);
    EXPECT_NEAR(stretch.initial_lift + stretch.initial_gain * c.white_level, 1, 1e-5);
  }
}

TEST(SmartSlidersTest, Saturate) {
  // The gain share is 1.1 - 1.5 * the shadow saturation, kept between 0 and 0.5: 0.6 gives 0.2,
  // and 0.74 would fall below 0.
  const struct {
    float color, saturation, shadow_saturation, rgb_gain_share;
  } cases[] = {{0, 1, 0.4f, 0.5f}, {0.5f, 1.5f, 0.6f, 0.2f}, {1, 3, 0.74f, 0}, {-1, 0, 0, 0.5f}};
  for (const auto& c : cases) {
    ColorLightAnalysis photo = Photo();
    photo.shadow_saturation_p999 = c.shadow_saturation;
    ColorLightLutParams params;
    ASSERT_TRUE(PreComputeStandard(photo, 0, c.color, &params));
    EXPECT_FLOAT_EQ(params.correction.saturation, c.saturation);
    EXPECT_NEAR(params.tone.rgb_gain_share, c.rgb_gain_share, 1e-6);
  }
  // Strong colours at a hue of 2 and 3: skin, and none.
  const auto gain = [](float hue, float amount) { return ChromaGain(1.5f, {amount * cosf(hue), amount * sinf(hue)}); };
  // Each gain stays below the 1.5 that was asked for, and the weakest colour is not strengthened
  // at all.
  EXPECT_FLOAT_EQ(gain(2, 0.1f), 1.3f);
  EXPECT_FLOAT_EQ(gain(3, 0.1f), 1.36f);
  EXPECT_FLOAT_EQ(gain(2, 0.2f), 1.3f);
  EXPECT_FLOAT_EQ(gain(3, 0.03f), 1);
}

TEST(SmartSlidersTest, ShapeTheToneCurve) {
  // In the second row the brightness step at 0.5 is about 0.933, so the gain is 1 + 0.4 * 0.933 =
  // 1.3733, and an even split makes 1.18665 of it twice. The last two rows show the ends: at black
  // the full boost of 2.3 is split into 1.65 and 1.65, at white nothing changes.
  const struct {
    ToneControls tone;
    float luma, final_lift, final_gain, highlights_level;
  } cases[] = {
      {{}, 0.3f, 0, 1, 1},
      {{.brightness_gain = 1.4f, .rgb_gain_share = 0.5f}, 0.5f, 0, 1.18665f, 1.18665f},
      {{.shadow_boost = 1, .rgb_gain_share = 0.2f}, 0.1f, 0, 1.16183f, 1.64733f},
      {{.highlight_compression = 0.5f}, 0.8f, -0.04763f, 1, 1},
      {{.gamma = 2}, 0.25f, 0.25f, 1, 1},
      {{.contrast = 1}, 0.25f, 0.13397f, 1, 1},
      {{.contrast = -0.5f}, 0.25f, -0.125f, 1, 1},
      {{.contrast = -0.5f}, 0.75f, 0.125f, 1, 1},
      {{.tone_bias = 0.5f}, 0.3f, 0, 0.98565f, 0.95695f},
      {{.shadow_boost = 1, .highlight_compression = 1, .rgb_gain_share = 0.5f}, 0, 0, 1.65f, 1.65f},
      {{.shadow_boost = 1, .highlight_compression = 1, .rgb_gain_share = 0.5f}, 1, 0, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.final_gain);
    const auto point = ComputeToneCurvePoint(c.tone, c.luma);
    EXPECT_NEAR(point.final_lift, c.final_lift, 1e-5);
    EXPECT_NEAR(point.final_gain, c.final_gain, 1e-5);
    EXPECT_NEAR(point.highlights_level, c.highlights_level, 1e-5);
    EXPECT_EQ(point.shadows_level, 0);
  }
}

// The table for photos and the way for single colours.
TEST(SmartSlidersTest, GiveTheSameColorsBothWays) {
  for (const float light : {-0.7f, 0.0f, 0.6f}) {
    for (const float color : {-0.4f, 0.8f}) {
      ColorLightLutParams params;
      ASSERT_TRUE(PreComputeStandard(Photo(), light, color, &params));
      // Red runs along x, green within each block of 17 rows and blue from block to block.
      TestImage lut(PixelBytes::kChunky, 17, 289, 3, [](int, int, int) { return 0; });
      ASSERT_TRUE(GetColorLightInterface()->ComputeLut(params, *lut.buffer()));
      int compared = 0;
      for (int y = 0; y < 289; ++y) {
        for (int x = 0; x < 17; ++x) {
          // The nodes are 16 levels apart, and the last one, 256, is limited to 255.
          const auto level = [](int index) { return std::min(16 * index, 255) / 255.0f; };
          Rgb result;
          ASSERT_TRUE(ProcessColorCustomMatrixStandard(Photo(), light, color, {level(x), level(y % 17), level(y / 17)},
                                                       &result));
          const auto [min, max] = std::minmax({result.r, result.g, result.b});
          // A luma of 1 or more becomes plain white in the table, whatever the channels are. Other
          // colours with a channel outside 0 to 1 are skipped, as the table cannot hold them.
          if (LumaOf(result) >= 1) {
            ASSERT_THAT(lut.Pixel(x, y), testing::Each(255));
          } else if (min >= 0 && max <= 1) {
            ASSERT_NEAR(lut.At(x, y, 0), 255 * result.r, 1.01);
            ASSERT_NEAR(lut.At(x, y, 1), 255 * result.g, 1.01);
            ASSERT_NEAR(lut.At(x, y, 2), 255 * result.b, 1.01);
            ++compared;
          }
        }
      }
      // Makes sure that the conditions above did not skip nearly all of the 4913 entries.
      EXPECT_GT(compared, 500);
    }
  }
}

TEST(AutomaticSlidersTest, FollowTheStatistics) {
  // In the first row the black gap is capped at 0.24 and exceeds the white gap by 0.19, and the
  // darkness is 1 - 0.8 - 0.6 = -0.4, so the light turns negative and stops at -0.33. The last row
  // just misses that: its darkness is 0, and the score is 0.22 + 0.18 - 0.124 = 0.276.
  const struct {
    float black_point, white_point, p25, p75, saturation_p95, saturation_p999;
    float light, color, pop;
  } cases[] = {
      {0.3f, 0.95f, 0.6f, 0.8f, 0.1f, 0.45f, -0.33f, 0.375f, 0.225f},  // bright, without dark tones
      {0, 1, 0.5f, 0.5f, 0.45f, 0.3f, 0.4f, 0, 0.24f},
      {0, 0.7f, 0.1f, 0.2f, 0.2f, 0.65f, 0.9776f, 0, 0.5f},  // dark
      {0.2f, 0.9f, 0.5f, 0.5f, 0.3f, 0.55f, 0.276f, 0.080357f, 0.225f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.light);
    ColorLightAnalysis photo = Photo();
    photo.black_point = c.black_point;
    photo.white_point = c.white_point;
    photo.luma_p25 = c.p25;
    photo.luma_p75 = c.p75;
    photo.saturation_p95 = c.saturation_p95;
    photo.saturation_p999 = c.saturation_p999;
    float light, color, pop;
    // The order matters: pop takes the light that the first call has just written.
    ASSERT_TRUE(GetAutofixValueForLight(photo, &light) && GetAutofixValueForColor(photo, &color) &&
                GetAutofixValueForPop(photo, light, &pop));
    EXPECT_NEAR(light, c.light, 1e-5);
    EXPECT_NEAR(color, c.color, 1e-5);
    EXPECT_NEAR(pop, c.pop, 1e-5);
  }
}

TEST(AutomaticSlidersTest, BringSkinIntoRange) {
  // After the first case, which is in range already, one value at a time is too dark, too bright
  // or too pale, then skin is too red and also very dark or very bright.
  const struct {
    float saturation, luma;
  } cases[] = {{0.2f, 0.45f}, {0.2f, 0.3f}, {0.2f, 0.6f}, {0.05f, 0.45f}, {0.5f, 0.05f}, {0.5f, 0.9f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.luma);
    float light = 0, color = 0;
    ASSERT_TRUE(GetAdjustedAutoFixValueWithFaceInfo(Photo(), c.saturation, c.luma, &light, &color));
    if (&c == cases) {  // skin as it should be
      EXPECT_EQ(light, 0);
      EXPECT_EQ(color, 0);
    }
    Rgb skin;
    // Builds the same colour as the function under test: no cb, and half the saturation as cr.
    const float cr = c.saturation / 2;
    ASSERT_TRUE(ProcessColorCustomMatrixStandard(Photo(), light, color,
                                                 {c.luma + 1.5748f * cr, c.luma - 0.4681243f * cr, c.luma}, &skin));
    // In range, or the slider at its limit.
    const float luma = LumaOf(skin), saturation = 2 * ChromaOf(skin).Amount();
    // The search tests the limit before each step, so a slider that gave up lies beyond it. For
    // colour a single step down from 0 already reaches -0.02.
    EXPECT_TRUE((luma >= 0.38f && luma <= 0.5f) || light > 0.5f || light < -0.2f) << luma << " " << light;
    EXPECT_TRUE((saturation >= 0.12f && saturation <= 0.26f) || color > 0.3f || color <= -0.02f)
        << saturation << " " << color;
  }
}

TEST(AutomaticSlidersTest, MeasureTheSkinOfFaces) {
  // Skin of three strengths in columns 0 to 9, 10 to 16 and 17 to 19; then grey.
  TestImage photo(PixelBytes::kPlanar, 40, 10, 3, [](int x, int, int c) {
    // Gives 100, 70 and 30 skin pixels of rising strength. The strongest have cb 112 and cr 158,
    // which is (-15.5, 30.5) from 127.5.
    const int distance = x < 10 ? 10 : x < 17 ? 20 : 30;
    return c == 0 ? (x < 10 ? 51 : 102) : x >= 20 ? 128 : c == 1 ? 127 - distance / 2 : 128 + distance;
  });
  CompactFaceList faces;
  // Takes the accessor of the box to fill, so that a face gets either a bounding box or a
  // detection box and the choice between them is tested.
  const auto add_face = [&](auto mutable_box, int x0, int y0, int x1, int y1) {
    auto* const box = (faces.Add()->*mutable_box)();
    box->mutable_first_point()->set_x(x0);
    box->mutable_first_point()->set_y(y0);
    box->mutable_second_point()->set_x(x1);
    box->mutable_second_point()->set_y(y1);
  };
  const auto bounding_box = &lumora_editing_core::CompactFaceParams::mutable_bounding_box,
             detection_box = &lumora_editing_core::CompactFaceParams::mutable_detection_box;
  // Values that no measurement gives, to show that a refusal leaves them alone.
  float saturation = 7, luma = 7;
  EXPECT_FALSE(ComputeSkinToneStats(*photo.buffer(), faces, &saturation, &luma));
  add_face(bounding_box, 30, 0, 40, 10);  // without skin, as in a black and white photo
  add_face(detection_box, 0, 0, 0, 0);    // without a pixel
  EXPECT_FALSE(ComputeSkinToneStats(*photo.buffer(), faces, &saturation, &luma));
  EXPECT_EQ(luma, 7);

  // The corners are 4'000'000'000 apart, more than an int holds, so they must be limited before
  // they are subtracted. The box covers the whole photo, whose skin is half 0.2 and half 0.4 in
  // luma.
  add_face(bounding_box, -2'000'000'000, -2'000'000'000, 2'000'000'000, 2'000'000'000);
  ASSERT_TRUE(ComputeSkinToneStats(*photo.buffer(), faces, &saturation, &luma));
  EXPECT_NEAR(luma, 0.3, 1e-5);
  // Of the most saturated: 2 x the distance of (-15.5, 30.5) from grey.
  EXPECT_NEAR(saturation, 68 / 255., 1e-5);

  // The editor's own faces have only the box of the detector.
  add_face(detection_box, 10, 0, 15, 10);
  ASSERT_TRUE(ComputeSkinToneStats(*photo.buffer(), faces, &saturation, &luma));
  // The small face of 50 pixels counts as much as the one of 200.
  EXPECT_NEAR(luma, (0.3 + 0.4) / 2, 1e-5);
}

TEST(AutomaticSlidersTest, RefuseAnInvalidAnalysis) {
  const ColorLightAnalysis invalid;
  ColorLightLutParams params;
  Rgb rgb;
  float a = 7, b = 7;
  // Empties the log, so that the count below covers just these six calls, one line for each in the
  // order they are made.
  platform::TakeLogLines();
  EXPECT_FALSE(PreComputeStandard(invalid, 0, 0, &params));
  EXPECT_FALSE(GetAutofixValueForLight(invalid, &a));
  EXPECT_FALSE(GetAutofixValueForColor(invalid, &a));
  EXPECT_FALSE(GetAutofixValueForPop(invalid, 0, &a));
  EXPECT_FALSE(GetAdjustedAutoFixValueWithFaceInfo(invalid, 0, 0, &a, &b));
  EXPECT_FALSE(ProcessColorCustomMatrixStandard(invalid, 0, 0, {}, &rgb));
  EXPECT_EQ(a, 7);
  const auto lines = platform::TakeLogLines();
  ASSERT_EQ(lines.size(), 6u);
  EXPECT_THAT(lines[1].text, testing::HasSubstr("GetAutofixValueForLight() called on invalid data"));
}

}  // namespace
}  // namespace lumora_editing_mobile
