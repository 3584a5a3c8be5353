#include "editing/mobile/vignette_parameter_estimation.h"

#include <math.h>
#include <platform/log_lines.h>

#include "editing/filters/test_image.h"

namespace lumora_editing_mobile {
namespace {

// A face in an image of 1000 x 1000.
struct Box {
  int x, y, width, height;
};

void AddFace(const Box& box, int image_size, CompactFaceList* faces) {
  auto* const face = faces->Add();
  face->set_image_width(image_size);
  face->set_image_height(image_size);
  auto* const points = face->mutable_detection_box();
  points->mutable_first_point()->set_x(box.x);
  points->mutable_first_point()->set_y(box.y);
  points->mutable_second_point()->set_x(box.x + box.width);
  points->mutable_second_point()->set_y(box.y + box.height);
}

TEST(VignetteEstimationTest, FollowsFacesAndLight) {
  enum Light { kEven, kBrightMiddle, kDarkMiddle };
  const struct {
    const char* name;
    std::vector<Box> faces;
    Light light;
    float center_x, center_y, strength;
  } cases[] = {
      {"no faces", {}, kBrightMiddle, 0.5f, 0.5f, -0.05f},
      {"specks only", {{400, 400, 1, 100}, {400, 400, -50, 100}}, kEven, 0.5f, 0.5f, -0.05f},
      {"one face", {{300, 400, 200, 200}}, kEven, 0.4f, 0.5f, -0.15f},
      {"in a corner", {{0, 800, 200, 200}}, kEven, 0.33f, 0.66f, -0.15f},
      {"weighed by area", {{400, 300, 200, 100}, {300, 400, 200, 200}}, kEven, 1.3f / 3, 1.35f / 3, -0.15f},
      {"small one ignored", {{600, 300, 100, 150}, {300, 400, 200, 200}}, kEven, 0.4f, 0.5f, -0.15f},
      {"almost filled", {{25, 400, 200, 200}, {775, 400, 200, 200}}, kEven, 0.5f, 0.5f, -0.075f},
      {"filled", {{-50, 0, 1100, 900}}, kEven, 0.5f, 0.45f, 0},
      {"dark corners", {{300, 400, 200, 200}}, kBrightMiddle, 0.5f, 0.5f, 0},
      {"bright corners", {{300, 400, 200, 200}}, kDarkMiddle, 0.5f, 0.5f, 0},
      {"huge numbers", {{-2147483647, 0, 2147483647, 2147483647}}, kEven, 0.33f, 0.66f, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestImage photo(PixelBytes::kPlanar, 300, 240, 3, [&](int x, int y, int) {
      if (c.light == kEven) return 120;
      return (hypot(x - 150, y - 120) < 100) == (c.light == kBrightMiddle) ? 250 : 5;
    });
    CompactFaceList faces;
    for (const Box& box : c.faces) AddFace(box, 1000, &faces);
    float x, y, strength;
    ASSERT_TRUE(EstimateVignetteParams(*photo.buffer(), faces, &x, &y, &strength));
    EXPECT_NEAR(x, c.center_x, 1e-6);
    EXPECT_NEAR(y, c.center_y, 1e-6);
    EXPECT_NEAR(strength, c.strength, 1e-6);
  }
}

TEST(VignetteEstimationTest, ReportsBadInput) {
  float x, y, strength;
  CompactFaceList faces;
  AddFace({300, 400, 200, 200}, 0, &faces);
  faces.Add()->set_image_width(7);
  platform::TakeLogLines();
  ASSERT_TRUE(EstimateVignetteParams(*TestImage(300, 200, 3).buffer(), faces, &x, &y, &strength));
  EXPECT_EQ(strength, -0.05f);
  EXPECT_EQ(platform::TakeLogLines().size(), 3u);

  AddFace({300, 400, 200, 200}, 1000, &faces);
  EXPECT_FALSE(EstimateVignetteParams(*TestImage(1000, 5, 3).buffer(), faces, &x, &y, &strength));
  EXPECT_EQ(x, 0.5f);
  EXPECT_EQ(y, 0.5f);
  EXPECT_EQ(strength, 0);
}

}  // namespace
}  // namespace lumora_editing_mobile
