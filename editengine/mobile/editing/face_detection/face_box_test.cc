#include "mobile/editing/face_detection/face_box.h"

#include <gtest/gtest.h>

#include <cmath>

namespace lumora_editing_mobile {
namespace {

// Some landmarks of the mean face: both eyes, tip of the nose, corners of the mouth, chin.
constexpr struct {
  int id;
  double x, y, z;
} kFace[] = {{0, -1, -0.9704, -0.1984},     {1, 1, -0.9704, -0.1984},     {9, 0, 0.1801, -1.2607},
             {12, -0.775, 1.2143, -0.2015}, {13, 0.775, 1.2143, -0.2015}, {11, 0, 1.5332, -0.6056}};

TEST(FaceBoxTest, FollowsAHeadThatTurns) {
  for (const double degrees : {-60, 0, 30}) {
    const double size = 40, yaw = degrees * M_PI / 180;
    // Others, not in the model, don't count.
    std::map<int, Point2f> landmarks = {{7, {1000, 1000}}};
    for (const auto& [id, x, y, z] : kFace) {
      landmarks[id] = {float(300 + size * (x * std::cos(yaw) + z * std::sin(yaw))), float(200 + size * y)};
    }
    lumora_editing_core::CompactFaceParams::BoundingBox box;
    ASSERT_TRUE(FitFaceBoxToLandmarks(landmarks, 2, 1, 0.5, 3, &box));
    const double center = 300 + size * 1.6 * std::sin(yaw);
    EXPECT_NEAR(box.first_point().x(), center - 0.5 * 2 * size, 0.51);
    EXPECT_NEAR(box.first_point().y(), 200 - 2 * 2 * size, 0.51);
    EXPECT_NEAR(box.second_point().x(), center + 3 * 2 * size, 0.51);
    EXPECT_NEAR(box.second_point().y(), 200 + 1 * 2 * size, 0.51);
  }
}

TEST(FaceBoxTest, NeedsLandmarksOfSomeDepth) {
  lumora_editing_core::CompactFaceParams::BoundingBox box;
  std::map<int, Point2f> landmarks;
  // The eyes and the corners of the mouth lie in one plane.
  for (const auto& [id, x, y] : {std::tuple(0, 100, 100), {1, 140, 100}, {12, 105, 144}, {13, 135, 144}}) {
    landmarks[id] = {float(x), float(y)};
    EXPECT_FALSE(FitFaceBoxToLandmarks(landmarks, 2.2, 1.66, 1.66, 1.66, &box)) << id;
  }
  EXPECT_FALSE(box.has_first_point());
}

}  // namespace
}  // namespace lumora_editing_mobile
