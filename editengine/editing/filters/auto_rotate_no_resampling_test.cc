#include "editing/filters/auto_rotate_no_resampling.h"

#include <math.h>

#include "editing/filters/image_straighten_and_crop_util.h"
#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

float EstimateAngle(PixelBytes* photo) {
  PixelBytes angle;
  EXPECT_TRUE(angle.InitFromDimensions(1, 1, 1, sizeof(float), 32));
  EXPECT_EQ(auto_rotate_no_resampling(photo->buffer(), angle.buffer()), 0);
  return *ElementAt<float>(*angle.buffer(), 0, 0);
}

// A fence turned clockwise, or its level rails. Its many edges of one direction also show sums that overflow.
TEST(AutoRotateTest, StraightensATiltedFence) {
  constexpr int kSize = 400, kMargin = 50, kMiddle = kSize - 2 * kMargin;
  for (int tilt = -10; tilt <= 10; tilt += 2) {
    for (const bool is_upright : {true, false}) {
      SCOPED_TRACE(tilt);
      const double angle = (tilt + (is_upright ? 0 : 90)) * M_PI / 180;
      TestImage photo(PixelBytes::kPlanar, kSize, kSize, 3, [&](int x, int y, int) {
        const double across = cos(angle) * x + sin(angle) * y;
        return 128 + 100 * sin(across * M_PI / 9);
      });
      const float estimate = EstimateAngle(&photo);
      EXPECT_NEAR(estimate, -tilt, 0.6);
      TestImage middle(kMiddle, kMiddle, 3);
      ASSERT_TRUE(lumora_editing_filters::ApplyTransform(photo.buffer(), kSize, kSize, kSize, kSize, 0, estimate,
                                                         kMargin, kMargin, middle.buffer()));
      EXPECT_NEAR(EstimateAngle(&middle), 0, 0.6);
    }
  }
}

// Level lines of writing, and a pencil that lies across them.
TEST(AutoRotateTest, FollowsMostEdges) {
  TestImage page(PixelBytes::kPlanar, 400, 300, 3, [](int x, int y, int) {
    const bool is_pencil = fabs(x - 200 - 0.27 * (y - 150)) < 4;
    return is_pencil ? 20 : 150 + 50 * sin(y * M_PI / 10 + sin(x / 9.0));
  });
  EXPECT_NEAR(EstimateAngle(&page), 0, 1);
}

TEST(AutoRotateTest, LeavesPhotosWithoutCommonDirection) {
  for (const int height : {1, 7, 100}) {
    TestImage flat(PixelBytes::kPlanar, 100, height, 3, [](int, int, int) { return 90; });
    EXPECT_EQ(EstimateAngle(&flat), 0);
  }
  TestImage rings(PixelBytes::kPlanar, 200, 200, 3,
                  [](int x, int y, int) { return 128 + 100 * sin(hypot(x - 100, y - 100) / 3); });
  EXPECT_EQ(EstimateAngle(&rings), 0);
  // All edges agree, on a slope.
  TestImage slope(PixelBytes::kPlanar, 200, 200, 3, [](int x, int y, int) { return 128 + 100 * sin((x + y) / 4.0); });
  EXPECT_EQ(EstimateAngle(&slope), 0);
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

}  // namespace
