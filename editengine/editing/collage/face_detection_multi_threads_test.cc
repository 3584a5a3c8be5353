#include "editing/collage/face_detection_multi_threads.h"

#include <gtest/gtest.h>

namespace lumora_editing_collage {
namespace {

using lumora_editing_filters::EditListFaceData;
using lumora_editing_mobile::FaceDetectionSettings;
using lumora_editing_mobile::FaceModuleData;

// Reports a face in the middle half of the working image; photos of 13 columns fail.
bool FindFace(const FaceModuleData& model, const buffer_t& image, int working_size,
              const FaceDetectionSettings& settings, EditListFaceData* faces) {
  EXPECT_EQ(model.face_module.size(), 5u);
  EXPECT_TRUE(settings.fill_3d_landmarks);
  if (image.extent[0] == 13) return false;
  const int width = working_size, height = working_size * image.extent[1] / image.extent[0];
  faces->Clear();
  auto* face = faces->add_compact_faces();
  face->set_image_width(width);
  face->set_image_height(height);
  face->mutable_detection_box()->mutable_first_point()->set_x(width / 4);
  face->mutable_detection_box()->mutable_first_point()->set_y(height / 4);
  face->mutable_detection_box()->mutable_second_point()->set_x(width * 3 / 4);
  face->mutable_detection_box()->mutable_second_point()->set_y(height * 3 / 4);
  return true;
}

TEST(FaceDetectionMultiThreadsTest, FindsTheFacesOfEveryPhotoInItsOwnPixels) {
  FaceModuleData model;
  model.face_module.resize(5);
  for (const int threads : {-1, 3, 100000}) {
    PhotoList photos;
    const FaceDetectionMultiThreads detection(FindFace);
    EXPECT_TRUE(detection.DetectAll(model, 800, true, threads, &photos));
    for (int i = 0; i < 9; ++i) ASSERT_TRUE(photos.emplace_back().image.InitFromDimensions(4000 + 40 * i, 40, 1, 1, 1));
    EXPECT_TRUE(detection.DetectAll(model, 800, true, threads, &photos));
    ASSERT_TRUE(photos[2].image.InitFromDimensions(13, 40, 1, 1, 1));
    EXPECT_FALSE(detection.DetectAll(model, 800, true, threads, &photos));
    for (const CollagePhoto& photo : photos) {
      if (photo.image.width() == 13) continue;
      EXPECT_EQ(photo.faces.image_width(), photo.image.width());
      const auto& box = photo.faces.compact_faces(0).detection_box();
      EXPECT_EQ(box.first_point().x(), photo.image.width() / 4);
      EXPECT_EQ(box.second_point().x(), photo.image.width() * 3 / 4);
    }
  }
}

}  // namespace
}  // namespace lumora_editing_collage
