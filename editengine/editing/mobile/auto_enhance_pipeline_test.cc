#include "editing/mobile/auto_enhance_pipeline.h"

#include <math.h>

#include "editing/filters/test_image.h"
#include "editing/mobile/magic_rectangle.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kWidth = 1000, kHeight = 750;

std::unique_ptr<PixelBytes> Apply(const PipelineParams& params, const PixelBytes& photo, const buffer_t& pop_image,
                                  const LookDefinitions* looks) {
  AutoEnhanceBufferManager buffers(photo);
  EXPECT_TRUE(CanApplyEdit(photo.width(), photo.height(), params, looks));
  EXPECT_TRUE(ApplyEdit(pop_image, {.valid = true}, params, looks, &buffers));
  return buffers.ReleaseResult();
}

TEST(AutoEnhancePipelineTest, GeometryPutsEveryPixelWhereItBelongs) {
  // Red says how far to the right a pixel lies, in steps of four pixels, and green how far down, in steps of three.
  const TestImage photo(PixelBytes::kPlanar, kWidth, kHeight, 3,
                        [](int x, int y, int c) { return c == 0 ? (x + 2) / 4 : (y + 1) / 3; });
  for (int turns = 0; turns < 4; ++turns) {
    for (const double degrees : {0.0, 5.0, -8.0}) {
      for (const CropRect& crop : {CropRect{}, CropRect{0.2f, 0.1f, 0.9f, 0.5f}}) {
        SCOPED_TRACE(testing::Message() << turns << " turns, " << degrees << " degrees, crop from " << crop.left);
        PipelineParams params;
        params.rotateAngle = turns * M_PI_2;
        params.straightenAngle = degrees * M_PI / 180;
        params.SetCrop(crop);
        const auto result = Apply(params, photo, {}, nullptr);

        // The photo is enlarged until it covers its frame; in the photo's own pixels, the frame is smaller by as much.
        const double tilt = fabs(degrees) * M_PI / 180;
        const double zoom = cos(tilt) + sin(tilt) * kWidth / kHeight;
        const double frame_width = (turns % 2 ? kHeight : kWidth) / zoom;
        const double frame_height = (turns % 2 ? kWidth : kHeight) / zoom;
        ASSERT_NEAR(result->width(), (crop.right - crop.left) * frame_width, 1.1);
        ASSERT_NEAR(result->height(), (crop.bottom - crop.top) * frame_height, 1.1);

        const double angle = turns * M_PI_2 + degrees * M_PI / 180;
        for (int y = 0; y < result->height(); ++y) {
          for (int x = 0; x < result->width(); ++x) {
            const double u = (crop.left - 0.5) * frame_width + x + 0.5, v = (crop.top - 0.5) * frame_height + y + 0.5;
            const double photo_x = cos(angle) * u + sin(angle) * v + kWidth / 2.0 - 0.5;
            const double photo_y = -sin(angle) * u + cos(angle) * v + kHeight / 2.0 - 0.5;
            ASSERT_NEAR(*ElementAt<uint8_t>(*result->buffer(), x, y, 0), photo_x / 4, 1) << x << ", " << y;
            ASSERT_NEAR(*ElementAt<uint8_t>(*result->buffer(), x, y, 1), photo_y / 3, 1) << x << ", " << y;
          }
        }
      }
    }
  }
}

// One run of all stages does the same as a run for each.
TEST(AutoEnhancePipelineTest, StagesFollowEachOther) {
  const auto noise = [](int x, int y, int c) { return x / 4 + (x * 7 + y * 13 + c * 29) % 41 + 20 * c; };
  const TestImage photo(PixelBytes::kPlanar, 160, 120, 3, noise), pop(PixelBytes::kPlanar, 160, 120, 4, noise);
  LookDefinitions looks(2);
  looks[1].lut = std::make_unique<TestImage>(PixelBytes::kChunky, 34, 289, 3,
                                             [](int x, int y, int c) { return (x * 5 + y + c * 50) % 256; });

  PipelineParams all, stages[5];
  all.lightStrength = stages[0].lightStrength = 0.5f;
  all.popStrength = stages[1].popStrength = 0.8f;
  all.rotateAngle = stages[2].rotateAngle = M_PI_2;
  all.straightenAngle = stages[2].straightenAngle = 0.1f;
  all.cropLeft = stages[2].cropLeft = 0.3f;
  all.look = stages[3].look = 1;
  all.vignetteStrength = stages[4].vignetteStrength = -0.5f;

  const auto in_one_run = Apply(all, photo, *pop.buffer(), &looks);
  auto step_by_step = Apply({}, photo, *pop.buffer(), nullptr);
  for (const PipelineParams& params : stages) {
    auto next = Apply(params, *step_by_step, *pop.buffer(), &looks);
    const bool has_changed =
        next->width() != step_by_step->width() || *next->buffer()->host != *step_by_step->buffer()->host;
    EXPECT_TRUE(has_changed) << &params - stages;
    step_by_step = std::move(next);
  }
  ASSERT_EQ(in_one_run->width(), step_by_step->width());
  ASSERT_EQ(in_one_run->height(), step_by_step->height());
  for (int c = 0; c < 3; ++c) {
    for (int y = 0; y < in_one_run->height(); ++y) {
      for (int x = 0; x < in_one_run->width(); ++x) {
        ASSERT_EQ(*ElementAt<uint8_t>(*in_one_run->buffer(), x, y, c),
                  *ElementAt<uint8_t>(*step_by_step->buffer(), x, y, c))
            << x << ", " << y << ", " << c;
      }
    }
  }
}

// However small the user crops a photo.
TEST(AutoEnhancePipelineTest, FinishesSmallCrops) {
  const TestImage photo(PixelBytes::kPlanar, 160, 40, 3, [](int x, int y, int) { return x + y; });
  const TestImage pop(PixelBytes::kPlanar, 160, 40, 4, [](int, int, int) { return 128; });
  LookDefinitions looks(2);
  looks[1].lut = std::make_unique<TestImage>(PixelBytes::kChunky, 34, 289, 3, [](int x, int, int) { return 7 * x; });
  PipelineParams params;
  params.lightStrength = params.popStrength = 0.5f;
  params.look = 1;
  params.vignetteStrength = -0.5f;
  for (const float side : {1.5f, 7.5f, 15.5f}) {
    for (const float angle : {0.0f, 0.7f}) {
      params.straightenAngle = angle;
      const float zoom = StraightenZoomFactor(160, 40, angle);
      params.SetCrop({0.5f, 0.5f, 0.5f + side * zoom / 160, 0.5f + side * zoom / 40});
      const auto result = Apply(params, photo, *pop.buffer(), &looks);
      EXPECT_EQ(result->width(), static_cast<int>(side));
      EXPECT_EQ(result->height(), static_cast<int>(side));
    }
  }
}

// Stored edits may hold any look and any crop.
TEST(AutoEnhancePipelineTest, RefusesImpossibleEdits) {
  const LookDefinitions looks(3);
  const struct {
    int look;
    CropRect crop;
    bool is_possible;
  } cases[] = {{0, {}, true},
               {2, {}, true},
               {3, {}, false},
               {999999999, {}, false},
               {-1, {}, false},
               {0, {0.5f, 0.5f, 0.5f, 0.5f}, false},
               {0, {0, 0, 1000, 1000}, false},
               {0, {-3e38f, 0, 3e38f, 1}, false},
               {0, {0, NAN, 1, 1}, false}};
  for (const auto& c : cases) {
    PipelineParams params;
    params.look = c.look;
    params.SetCrop(c.crop);
    EXPECT_EQ(CanApplyEdit(kWidth, kHeight, params, &looks), c.is_possible) << &c - cases;
    EXPECT_EQ(CanApplyEdit(kWidth, kHeight, params, nullptr), c.is_possible && c.look == 0) << &c - cases;
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
