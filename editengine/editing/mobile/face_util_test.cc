#include "editing/mobile/face_util.h"

#include <gtest/gtest.h>

namespace lumora_editing_mobile {
namespace {

using lumora_editing_filters::EditListFaceData;

// A face whose box begins at (10, 20), in an image of 100 x 200.
void AddFace(int width, int height, EditListFaceData* faces) {
  auto* face = faces->add_compact_faces();
  face->set_image_width(100);
  face->set_image_height(200);
  face->mutable_detection_box()->mutable_first_point()->set_x(10);
  face->mutable_detection_box()->mutable_first_point()->set_y(20);
  face->mutable_detection_box()->mutable_second_point()->set_x(10 + width);
  face->mutable_detection_box()->mutable_second_point()->set_y(20 + height);
}

TEST(FaceUtilTest, ScalesFaceData) {
  EditListFaceData faces, scaled;
  faces.set_image_width(100);
  faces.set_image_height(200);
  faces.add_service_faces();
  AddFace(30, 40, &faces);
  faces.add_compact_faces();  // doesn't know its image

  ASSERT_TRUE(ScaleFaceData(faces, 100, 200, &scaled));
  EXPECT_EQ(scaled.SerializeAsString(), faces.SerializeAsString());

  ASSERT_TRUE(ScaleFaceData(faces, 200, 100, &scaled));
  EXPECT_EQ(scaled.image_width(), 200);
  EXPECT_EQ(scaled.service_faces_size(), 0);
  ASSERT_EQ(scaled.compact_faces_size(), 1);
  EXPECT_EQ(scaled.compact_faces(0).detection_box().second_point().x(), 80);
  EXPECT_EQ(scaled.compact_faces(0).detection_box().second_point().y(), 30);

  EXPECT_FALSE(ScaleFaceData(faces, 200, 100, &faces));
  ASSERT_TRUE(ScaleFaces(200, 100, &faces));
  EXPECT_EQ(faces.compact_faces(0).SerializeAsString(), scaled.compact_faces(0).SerializeAsString());
  EXPECT_EQ(faces.compact_faces_size(), 2);
}

TEST(FaceUtilTest, ListsTheBoxesOfTheLargestFaces) {
  EditListFaceData faces;
  PixelBytes boxes;
  faces.add_compact_faces();
  ASSERT_TRUE(ComputeFaceBoundingBoxes(faces, &boxes));
  EXPECT_EQ(boxes.buffer()->elem_size, 1);

  for (int i = 1; i <= 10; ++i) AddFace(i, i, &faces);
  ASSERT_TRUE(ComputeFaceBoundingBoxes(faces, &boxes));
  ASSERT_EQ(boxes.height(), 10);
  EXPECT_EQ(*ElementAt<float>(*boxes.buffer(), 2, 0), 0.11f);

  AddFace(2147483637, 2147483627, &faces);
  ASSERT_TRUE(ComputeFaceBoundingBoxes(faces, &boxes));
  ASSERT_EQ(boxes.height(), 10);
  EXPECT_EQ(*ElementAt<float>(*boxes.buffer(), 0, 0), 0.1f);
  EXPECT_EQ(*ElementAt<float>(*boxes.buffer(), 1, 0), 0.1f);
  EXPECT_GT(*ElementAt<float>(*boxes.buffer(), 2, 0), 1e7f);
  EXPECT_EQ(*ElementAt<float>(*boxes.buffer(), 2, 1), 0.2f);
  EXPECT_EQ(*ElementAt<float>(*boxes.buffer(), 3, 1), 0.15f);
}

}  // namespace
}  // namespace lumora_editing_mobile
