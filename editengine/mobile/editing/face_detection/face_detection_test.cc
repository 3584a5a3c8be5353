#include <gmock/gmock.h>

#include <algorithm>
#include <thread>

#include "mobile/editing/face_detection/fill_in_face_data.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "platform/log_lines.h"
#include "util/geometry.h"

namespace lumora_editing_mobile {
namespace {

using lumora_editing_filters::EditListFaceData;
using testing::HasSubstr;

const FaceModuleData& Model() {
  static const FaceModuleData* const model = [] {
    std::ifstream file(FACE_TEST_DATA "/assets/face_detection/PFFspeed_702.emd", std::ios::binary);
    auto* const data = new FaceModuleData;
    data->face_module.assign(std::istreambuf_iterator<char>(file), {});
    return data;
  }();
  return *model;
}

buffer_t View(eim_RGBByteImage& photo) {
  return MakeBuffer(&photo[0].rE, {photo.width(), photo.height(), 3}, {2, 0, 1});
}

// Head and shoulders of the portrait. The pupils lie at (107, 101) and (150, 104).
eim_RGBByteImage Portrait() {
  eim_RGBByteImage portrait;
  portrait.copy(vlf_testPhoto("astronaut"), ets_IntRect(96, 0, 352, 256));
  return portrait;
}

// The face's box is where these eyes are, each given in pixels of the image.
void ExpectFaceAt(const lumora_editing_core::CompactFaceParams& face, Point2f eye1, Point2f eye2) {
  const float distance = eye2.x - eye1.x;
  const auto& box = face.detection_box();
  EXPECT_NEAR(box.first_point().x(), eye1.x - 0.6 * distance, 0.2 * distance);
  EXPECT_NEAR(box.second_point().x(), eye2.x + 0.6 * distance, 0.2 * distance);
  EXPECT_NEAR(box.first_point().y(), (eye1.y + eye2.y) / 2 - 0.85 * distance, 0.2 * distance);
  EXPECT_NEAR(box.second_point().y(), (eye1.y + eye2.y) / 2 + 1.35 * distance, 0.2 * distance);
}

TEST(FillInFaceDataTest, FindsFacesWhereTheyAre) {
  eim_RGBByteImage portrait = Portrait();
  EditListFaceData faces;
  faces.add_compact_faces();
  for (const int working_size : {256, 384}) {
    const float scale = working_size / 256.f;
    ASSERT_TRUE(FillInFaceData(Model(), View(portrait), working_size, {}, &faces));
    EXPECT_EQ(faces.image_width(), working_size);
    ASSERT_EQ(faces.compact_faces_size(), 1);
    ExpectFaceAt(faces.compact_faces(0), {107 * scale, 101 * scale}, {150 * scale, 104 * scale});
  }

  // A face that fills the photo, in which the eyes lie at (31, 53) and (74, 56).
  eim_RGBByteImage close;
  close.copy(vlf_testPhoto("astronaut"), ets_IntRect(172, 48, 276, 168));
  ASSERT_TRUE(FillInFaceData(Model(), View(close), 240, {}, &faces));
  ASSERT_EQ(faces.compact_faces_size(), 1);
  ExpectFaceAt(faces.compact_faces(0), {62, 106}, {148, 112});
  EXPECT_NEAR(faces.compact_faces(0).roll(), 0, 10);

  // Two, of which one is smaller.
  eim_RGBByteImage small, both(456, 256);
  small.rescale(portrait, portrait.rect(), 200, 200);
  both.copy(0, 0, small);
  both.copy(200, 0, portrait);
  ASSERT_TRUE(FillInFaceData(Model(), View(both), 456, {}, &faces));
  ASSERT_EQ(faces.compact_faces_size(), 2);
  const bool small_first = faces.compact_faces(0).detection_box().first_point().x() < 200;
  ExpectFaceAt(faces.compact_faces(!small_first), {107 * 0.78f, 101 * 0.78f}, {150 * 0.78f, 104 * 0.78f});
  ExpectFaceAt(faces.compact_faces(small_first), {307, 101}, {350, 104});

  // Upside down, only who looks for it finds it.
  std::reverse(portrait.begin(), portrait.end());
  ASSERT_TRUE(FillInFaceData(Model(), View(portrait), 256, {}, &faces));
  EXPECT_EQ(faces.compact_faces_size(), 0);
  ASSERT_TRUE(FillInFaceData(Model(), View(portrait), 256, {.max_roll = 180}, &faces));
  ASSERT_EQ(faces.compact_faces_size(), 1);
  EXPECT_NEAR(std::abs(faces.compact_faces(0).roll()), 180, 15);
}

TEST(FillInFaceDataTest, FindsNoneWhereNoneAre) {
  for (const char* name : {"camera", "chelsea", "coffee", "grass", "horse"}) {
    eim_RGBByteImage photo = vlf_testPhoto(name);
    EditListFaceData faces;
    faces.add_compact_faces();
    ASSERT_TRUE(FillInFaceData(Model(), View(photo), 300, {}, &faces));
    EXPECT_EQ(faces.compact_faces_size(), 0) << name;
    EXPECT_EQ(std::max(faces.image_width(), faces.image_height()), 300);
  }
}

TEST(FillInFaceDataTest, LogsFailuresAndLeavesTheFaces) {
  eim_RGBByteImage portrait = Portrait(), line(1000, 1);
  const buffer_t image = View(portrait);
  buffer_t no_width = image, no_pixels = image;
  no_width.extent[0] = 0;
  no_pixels.host = nullptr;
  FaceModuleData broken = Model(), relator;
  broken.face_module.resize(1000);
  const std::string text = "evc_Relator 1.00";
  relator.face_module.assign(text.begin(), text.end());
  const struct {
    FaceModuleData model;
    buffer_t image;
    int working_size;
    const char* message;
  } cases[] = {
      {{}, image, 256, "FillInFaceData: module_data is not valid."},
      {Model(), no_width, 256, "FillInFaceData: image width or height is invalid."},
      {Model(), image, 0, "FillInFaceData: face_detection_rgb allocation failed."},
      {Model(), image, 1 << 20, "FillInFaceData: face_detection_rgb allocation failed."},
      {Model(), no_pixels, 256, "FillInFaceData: ResizeBilinear failed."},
      {Model(), no_pixels, 100, "FillInFaceData: ResizeBilinear failed."},
      {broken, image, 256, "Reading memory buffer"},
      {relator, image, 256, "invalid object 'evc_Relator'"},
  };
  for (const auto& [model, source, working_size, message] : cases) {
    EditListFaceData faces;
    faces.add_compact_faces();
    platform::TakeLogLines();
    EXPECT_FALSE(FillInFaceData(model, source, working_size, {}, &faces)) << message;
    EXPECT_EQ(faces.compact_faces_size(), 1);
    const std::vector<platform::LogLine> lines = platform::TakeLogLines();
    ASSERT_FALSE(lines.empty());
    EXPECT_THAT(lines.back().text, HasSubstr(message));
  }

  EditListFaceData faces;
  EXPECT_TRUE(FillInFaceData(Model(), View(line), 500, {}, &faces));
  EXPECT_EQ(faces.image_height(), 1);
}

TEST(FillInFaceDataTest, SeveralThreadsMayCall) {
  eim_RGBByteImage portrait = Portrait();
  const buffer_t image = View(portrait);
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([i, &image] {
      EditListFaceData faces;
      EXPECT_TRUE(FillInFaceData(Model(), image, 200 + i, {}, &faces));
      EXPECT_EQ(faces.compact_faces_size(), 1) << i;
    });
  }
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace lumora_editing_mobile
