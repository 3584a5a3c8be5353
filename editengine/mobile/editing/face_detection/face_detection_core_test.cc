#include "mobile/editing/face_detection/face_detection_core.h"

#include <gmock/gmock.h>

#include "facade/vtk/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "platform/log_lines.h"

namespace lumora_editing_mobile {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string Entry(epi_DCRID id, const ebs_Object& object) {
  return " id = " + std::to_string(id) + " " + ebs_streamOf(object, esm_IO_TEXT);
}

std::vector<uint8_t> Model(const std::string& text) { return {text.begin(), text.end()}; }

// A model that answers every image, or each face, with the next of these results: a queue without room for more.
std::vector<uint8_t> Script(const std::vector<std::string>& results) {
  const std::string count = std::to_string(results.size());
  std::string text = "epi_DataChannel max buffer size = " + count + " buffer size = " + count + " suppress copy = true";
  for (const std::string& result : results) {
    text += " epi_CommonDCR status = 0X81000000 ebs_ObjectSet" + result + " end_of_list";
  }
  return Model(text);
}

std::string Confidence(float confidence) { return Entry(epi_CONFIDENCE, ebs_FloatObj(confidence)); }

std::string Box(float x_min, float y_min, float x_max, float y_max) {
  return Entry(epi_TOOLKIT_BOUNDING_BOX, ets_FloatRect(x_min, y_min, x_max, y_max));
}

std::vector<int> Corners(const FaceDetector::Face::BoundingBox& box) {
  return {box.first_point().x(), box.first_point().y(), box.second_point().x(), box.second_point().y()};
}

class FaceDetectorTest : public testing::Test {
 protected:
  FaceDetectorTest() {
    vtk_initLibraries();
    platform::TakeLogLines();
  }

  bool Detect(std::vector<std::vector<uint8_t>>* templates = nullptr) {
    const std::vector<uint8_t> image(100 * 80 * 3);
    detector_.Init(models_, settings_);
    return detector_.Detect(image.data(), 100, 80, 0, &faces_, &track_ids_, templates);
  }

  // The last line of the log.
  void ExpectLogged(const char* text) {
    const std::vector<platform::LogLine> lines = platform::TakeLogLines();
    ASSERT_FALSE(lines.empty());
    EXPECT_THAT(lines.back().text, HasSubstr(text));
  }

  FaceModuleData models_;
  FaceDetectionSettings settings_;
  FaceDetector detector_;
  std::vector<FaceDetector::Face> faces_;
  std::vector<int32_t> track_ids_;
};

TEST_F(FaceDetectorTest, ReportsWhatTheModelsTell) {
  // A face of the mean proportions at (50, 40), with the eyes 40 apart.
  egp_SpatialGraph landmarks;
  for (const auto& [id, x, y] : {std::tuple(0, -1.0, -0.9704),
                                 {1, 1, -0.9704},
                                 {9, 0, 0.1801},
                                 {240, -2.2349, 0.0892},
                                 {241, 2.2336, 0.0892},
                                 {77, 1, 1}}) {
    egp_SpatialNode& node = landmarks.addNode();
    node.idE = id;
    node.posE = {float(50 + 20 * x), float(40 + 20 * y), 5};
  }
  models_.face_module = Script(
      {Confidence(0.1f) + Box(-5.6f, 10.5f, 250, 60.4f), Confidence(0.0999f), Confidence(0.8f) + Box(20, 10, 80, 70)});
  models_.landmarker = Script({Confidence(0.0999f), Confidence(0.1f) + Entry(epi_TOOLKIT_GRAPH, landmarks) +
                                                        Entry(epi_POSE_INFO, ebs_FloatArr{1, 2, 3})});
  for (const bool all_nodes : {false, true}) {
    settings_.box_from_all_nodes = settings_.fill_3d_landmarks = all_nodes;
    ASSERT_TRUE(Detect());
    ASSERT_EQ(faces_.size(), 2u);
    EXPECT_THAT(track_ids_, ElementsAre(-1, -1));
    EXPECT_EQ(faces_[0].image_width(), 100);
    EXPECT_EQ(faces_[0].image_height(), 80);
    EXPECT_EQ(faces_[0].detection_confidence(), 0.1f);
    EXPECT_THAT(Corners(faces_[0].detection_box()), ElementsAre(0, 11, 99, 60));
    EXPECT_FALSE(faces_[0].has_bounding_box() || faces_[0].has_landmark_confidence() || faces_[0].has_roll());
    ExpectLogged("FaceDetector: getPoseAngles() failed.");

    const FaceDetector::Face& face = faces_[1];
    ASSERT_EQ(face.landmarks_size(), 3);
    EXPECT_EQ(face.landmarks(2).node_id(), 9);
    EXPECT_EQ(face.landmarks(2).point().y(), 44);  // 43.602
    EXPECT_EQ(face.landmarks(2).has_point3f(), all_nodes);
    EXPECT_EQ(face.landmarks(2).point3f().z(), all_nodes ? 5 : 0);
    EXPECT_EQ(face.extended_landmarks_size(), 2);
    EXPECT_EQ(face.landmark_confidence(), 0.1f);
    EXPECT_THAT((std::array{face.tilt(), face.pan(), face.roll()}), ElementsAre(1, 2, 3));
    // Three landmarks don't make a box, but all do.
    EXPECT_THAT(Corners(face.detection_box()), ElementsAre(20, 10, 80, 70));
    EXPECT_THAT(Corners(face.bounding_box()),
                all_nodes ? ElementsAre(-16, -48, 116, 106) : ElementsAre(20, 10, 80, 70));
  }
}

TEST_F(FaceDetectorTest, ScoresAttributesAndMakesTemplates) {
  models_.face_module = Script({Confidence(0.8f) + Box(20, 10, 80, 70)});
  models_.classifiers[0] = Script({Entry(epi_AGE, ebs_FloatObj(33))});
  models_.classifiers[7] = Script({Confidence(0.7f)});
  models_.classifiers[17] = Model("epi_StatusCnv epi_StatusCnv version = 2.00 status AND = 0 status XOR = 0");
  ASSERT_TRUE(Detect());
  ASSERT_EQ(faces_.size(), 1u);
  EXPECT_EQ(faces_[0].age(), 33);
  EXPECT_EQ(faces_[0].female_score(), 0.7f);
  EXPECT_FALSE(faces_[0].has_joy_score() || faces_[0].has_quality_score());

  platform::TakeLogLines();
  std::vector<std::vector<uint8_t>> templates;
  EXPECT_FALSE(Detect(&templates));
  ExpectLogged("Converter module not initialized but templates requested.");
  models_.converter = models_.classifiers[17];
  EXPECT_TRUE(Detect(&templates));
  EXPECT_TRUE(faces_.empty());
  ExpectLogged("Failed to get template for this face. Skipping face.");
  models_.face_module.clear();
  EXPECT_FALSE(Detect());
  ExpectLogged("FaceDetector not initialized. Cannot detect or track faces.");
}

}  // namespace
}  // namespace lumora_editing_mobile
