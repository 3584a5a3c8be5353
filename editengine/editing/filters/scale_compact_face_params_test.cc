#include "editing/filters/scale_compact_face_params.h"

#include <gtest/gtest.h>

namespace lumora_editing_core {
namespace {

void SetPoint(int x, int y, CompactFaceParams::Point* point) {
  point->set_x(x);
  point->set_y(y);
}

TEST(ScaleCompactFaceParamsTest, ScalesPixelPositionsOnly) {
  CompactFaceParams face;
  face.set_image_width(640);
  face.set_image_height(480);
  face.set_roll(30);
  SetPoint(100, 50, face.mutable_detection_box()->mutable_first_point());
  SetPoint(300, 2147483647, face.mutable_detection_box()->mutable_second_point());
  SetPoint(-5, 7, face.add_landmarks()->mutable_point());
  face.mutable_landmarks(0)->mutable_point3f()->set_x(-5);
  SetPoint(3, 3, face.add_extended_landmarks()->mutable_point());

  CompactFaceParams half = face;
  ASSERT_TRUE(ScaleCompactFaceParams(320, 960, &half));

  CompactFaceParams expected = face;
  expected.set_image_width(320);
  expected.set_image_height(960);
  SetPoint(50, 100, expected.mutable_detection_box()->mutable_first_point());
  SetPoint(150, 2147483647, expected.mutable_detection_box()->mutable_second_point());
  SetPoint(-2, 14, expected.mutable_landmarks(0)->mutable_point());
  SetPoint(1, 6, expected.mutable_extended_landmarks(0)->mutable_point());
  EXPECT_EQ(half.SerializeAsString(), expected.SerializeAsString());

  EXPECT_FALSE(ScaleCompactFaceParams(320, 960, nullptr));
}

}  // namespace
}  // namespace lumora_editing_core
