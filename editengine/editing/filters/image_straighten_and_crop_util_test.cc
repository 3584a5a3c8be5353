#include "editing/filters/image_straighten_and_crop_util.h"

#include <math.h>
#include <platform/log_lines.h>

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace lumora_editing_filters {
namespace {

constexpr int kWidth = 250, kHeight = 180;

// Each pixel holds its own position.
struct Map : TestImage {
  Map()
      : TestImage(kPlanar, kWidth, kHeight, 3, [](int x, int y, int c) { return c == 0   ? x
                                                                                : c == 1 ? y
                                                                                         : 255 - x; }) {}
};

TEST(StraightenAndCropTest, PutsEveryPixelWhereItBelongs) {
  const struct {
    float rotation, straighten;
    int frame_width, frame_height;  // 0 for those of the photo
    int left, top, width, height;
  } cases[] = {
      {0, 0, 250, 180, 0, 0, 250, 180},      {44.9f, 0, 250, 180, 30, 20, 13, 40}, {315, 0, 250, 180, -5, 170, 270, 20},
      {45, 0, 180, 250, 0, 0, 180, 250},     {90, 0, 180, 250, 100, -3, 90, 260},  {180, 0, 250, 180, 0, 0, 250, 180},
      {180, 0, 250, 180, -20, 50, 300, 140}, {270, 0, 180, 250, 0, 0, 180, 250},   {270, 0, 180, 250, -10, 60, 15, 200},
      {0, 0.001f, 250, 180, 0, 0, 250, 180}, {0, 5, 230, 160, 10, 5, 200, 150},    {90, -7, 150, 210, 0, 3, 150, 200},
      {180, 30, 130, 90, 0, 0, 130, 90},     {270, 2, 300, 300, 0, 0, 300, 300},
  };
  Map photo;
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.rotation << " and " << c.straighten << " degrees");
    TestImage result(c.width, c.height, 3);
    // Only the part that it asks for, in memory of its own.
    buffer_t part = *photo.buffer();
    part.host = nullptr;
    const auto apply = [&] {
      return ApplyTransform(&part, kWidth, kHeight, c.frame_width, c.frame_height, c.rotation, c.straighten, c.left,
                            c.top, result.buffer());
    };
    ASSERT_TRUE(apply());
    std::vector<uint8_t> pixels(part.extent[0] * part.extent[1] * part.extent[2]);
    part.host = pixels.data();
    ASSERT_TRUE(CopyBufferContents(photo.buffer(), &part));
    ASSERT_TRUE(apply());
    const double angle = (floor(c.rotation / 90 + 0.5) * 90 + c.straighten) * M_PI / 180;
    // Steps of 1/32 pixel and levels that are rounded down.
    const double tolerance = c.straighten == 0 ? 1e-9 : 1.1;
    for (int y = 0; y < c.height; ++y) {
      for (int x = 0; x < c.width; ++x) {
        const double u = x + 0.5 + c.left - c.frame_width / 2.0, v = y + 0.5 + c.top - c.frame_height / 2.0;
        const double photo_x = cos(angle) * u + sin(angle) * v + kWidth / 2.0 - 0.5;
        const double photo_y = -sin(angle) * u + cos(angle) * v + kHeight / 2.0 - 0.5;
        const double expected_x = std::clamp(photo_x, 0.0, kWidth - 1.0);
        ASSERT_NEAR(result.At(x, y, 0), expected_x, tolerance) << x << ", " << y;
        ASSERT_NEAR(result.At(x, y, 1), std::clamp(photo_y, 0.0, kHeight - 1.0), tolerance) << x << ", " << y;
        ASSERT_NEAR(result.At(x, y, 2), 255 - expected_x, tolerance) << x << ", " << y;
      }
    }
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

// The handset's compiler would take functions for floats, which are off in the last place now and then.
TEST(StraightenAndCropTest, TakesSinesInDouble) {
  for (float degrees = -45; degrees < 45; degrees += 0.1f) {
    float inverse[9];
    ComputeInverseStraightenTransform(0, 0, 0, 0, 0, degrees, 0, 0, inverse);
    const double angle = static_cast<float>(degrees * M_PI / 180);
    const float cosine = cos(angle), sine = sin(angle);
    ASSERT_EQ(inverse[1], sine * (1 / (cosine * cosine + sine * sine))) << degrees;
  }
}

TEST(StraightenAndCropTest, SaysWhyItFails) {
  TestImage narrow(1, 20, 3), gray(20, 20, 1), result(20, 20, 3);
  platform::TakeLogLines();
  EXPECT_FALSE(ApplyTransform(narrow.buffer(), 1, 20, 1, 20, 0, 1, 0, 0, result.buffer()));
  EXPECT_FALSE(ApplyTransform(result.buffer(), 20, 20, 20, 20, 0, 1, 0, 0, gray.buffer()));
  EXPECT_FALSE(ApplyTransform(nullptr, 20, 20, 20, 20, 0, 0, 0, 0, result.buffer()));
  EXPECT_EQ(platform::TakeLogLines().size(), 6u);
  EXPECT_TRUE(ApplyTransform(narrow.buffer(), 1, 20, 1, 20, 90, 0, 0, 0, result.buffer()));
}

TEST(StraightenAndCropTest, CountsQuarterTurnsEitherWay) {
  for (int turns = -5; turns <= 5; ++turns) {
    for (const float tilt : {-40, 0, 40}) EXPECT_EQ(QuarterTurns(turns * 90 + tilt), (turns + 8) % 4) << turns;
  }
}

}  // namespace
}  // namespace lumora_editing_filters
