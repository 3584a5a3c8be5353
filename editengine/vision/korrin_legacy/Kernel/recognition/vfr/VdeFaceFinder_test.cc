#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vpf/TestModels.h"
#include "recognition/vfr/Face.h"
#include "recognition/vfr/Library.h"
#include "tracking/epi/Module.h"

namespace {

using namespace vpf_models;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kModule[] = " epi_Module version = 2.01 module id = 0 process approved only = true ";

std::string faceFinder(const std::string& detectorA) {
  return "vfr_VdeFaceFinder" + (kModule + ("vfr_VdeFaceFinder version = 1.04 detector = " + detectorA)) +
         "slant start angle deg = 0 slant step angle deg = 22.5 slant steps = 0 allow color = false "
         "place graph list into dcr = true scan region = ets_IntRect vecMin = ( 0, 0 ) vecMax = ( 0, 0 ) ";
}

// Finds the same face in two poses, the frontal one with less confidence.
std::string multiPoseDetector() {
  std::string feature = pyramidFeature("ebs_ObjectArr { " + kFace + " " + kFace + " }");
  feature = ebs_changed(feature, "( ( 0, 0, 0 ) )", "( ( 0, 0, 0 ), ( 0, 30, 0 ) )");
  feature = ebs_changed(feature, kEyes, kEyes + " " + kEyes);
  feature = ebs_changed(feature, "ebs_FloatArr ( 1 )", "ebs_FloatArr ( 0.6, 0.9 )");
  return "vfr_MultiPoseFaceDetector" +
         (kModule + ("vfr_MultiPoseFaceDetector version = 1.03 detector ref = " +
                     detector(poseFeature(feature), "vpf_PyramidSatDetector"))) +
         "ref distance scale = ebs_FloatArr ( 1 ) overlap threshold = 0.25 frontal adjust factor = 2 "
         "slant start angle deg = 0 slant step angle deg = 45 slant steps = 0 "
         "scan region = ets_IntRect vecMin = ( 130, 30 ) vecMax = ( 330, 230 ) frontal take over = false "
         "min ref distance = 30 max ref distance = 100 ";
}

}  // namespace

class vfr_FaceFinders : public testing::Test {
 protected:
  void SetUp() override { vfr_initLib(); }

  void make(const std::string& modelA) { moduleE = ebs_objectFrom(modelA); }
  template <class... Types>
  void execute(const char* commandA, Types... valuesA) {
    const std::common_type_t<Types...> values[] = {valuesA...};
    moduleE->execute(commandA, values);
  }

  // The faces that the module finds.
  std::vector<epi_CommonDCR> find(const eim_Image& imageA) const {
    std::vector<epi_CommonDCR> faces;
    epi_CommonDCR carrier;
    imageA >> carrier;
    for (moduleE->in(carrier); (carrier = moduleE->out()).approved();) faces.push_back(carrier);
    return faces;
  }

  epi_ModulePtr moduleE;
  const eim_RGBByteImage portraitE = vlf_testPhoto("astronaut");
};

TEST_F(vfr_FaceFinders, FindTheFaceOfAPortraitAndNoneElsewhere) {
  make(faceFinder(detector(kFace)));
  const std::vector<epi_CommonDCR> faces = find(portraitE);
  ASSERT_EQ(faces.size(), 1);
  const ets_FloatRect box = faces[0].boundingBox();
  EXPECT_NEAR(box.vecMin.x, 170, 0.15 * 113);
  EXPECT_NEAR(box.vecMin.y, 62, 0.15 * 113);
  EXPECT_NEAR(box.width(), 113, 0.15 * 113);
  expectEyes(faces[0].spatialGraph(epi_TOOLKIT_GRAPH), 8);
  EXPECT_THAT(faces[0].object<ebs_FloatArr>(epi_POSE_INFO), ElementsAre(0, 0, 0, 1));
  const auto& graphs = faces[0].object<ebs_ObjectList>(epi_GRAPH_LIST);
  ASSERT_EQ(graphs.size(), 1);
  EXPECT_EQ(graphs.object(0), faces[0].object(epi_MAIN_SPATIAL_GRAPH));
  for (const char* photo : {"chelsea", "coins", "coffee", "motorcycle_left"}) {
    EXPECT_EQ(find(vlf_testPhoto(photo)).size(), 0) << photo;
  }
}

TEST_F(vfr_FaceFinders, TurnTheImageForDetectorsThatCannot) {
  eim_ByteImage face, turned;
  face.copy(eim_ByteImage(portraitE), {130, 30, 330, 230});
  const ets_Float2DAlt toTurned = vfr_rotateImage(face, turned, -0.3927f);
  // The oldest models only have a detector, and are turned in steps of 22.5 degrees.
  make("vfr_VdeFaceFinder" + (kModule + ("vfr_VdeFaceFinder version = 1.00 detector = " + detector(kFace))));
  execute("set range", 30.0f, 100.0f);
  EXPECT_EQ(find(turned).size(), 0);
  execute("set roll", 30.0f);
  const std::vector<epi_CommonDCR> faces = find(turned);
  ASSERT_EQ(faces.size(), 1);
  EXPECT_NEAR(faces[0].object<ebs_FloatArr>(epi_POSE_INFO)[2], -22.5f, 1e-3);
  egp_SpatialGraph graph = faces[0].spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  graph.transform(toTurned.inverse());
  graph.translate(ets_Float2DVec(130, 30));
  expectEyes(graph, 8);

  execute("set region", 0, 0, 100, 100);
  EXPECT_THAT(ert_messageOf([&] { find(turned); }), HasSubstr("do not support scan-sub-regions"));
  make(ebs_changed(faceFinder(detector(kFace)), "allow color = false", "allow color = true"));
  execute("set roll", 30.0f);
  EXPECT_THAT(ert_messageOf([&] { find(turned); }), HasSubstr("do not support color. Set allowColorE = false"));
}

TEST_F(vfr_FaceFinders, PreferFrontalFaces) {
  const struct {
    const char *factor, *takesOver;
    float pan;
  } cases[] = {{"2", "false", 0}, {"1", "false", 30}, {"1", "true", 0}};
  for (const auto& [factor, takesOver, pan] : cases) {
    make(ebs_changed(ebs_changed(multiPoseDetector(), "factor = 2", std::string("factor = ") + factor), "over = false",
                     std::string("over = ") + takesOver));
    const std::vector<epi_CommonDCR> faces = find(portraitE);
    ASSERT_EQ(faces.size(), 1);
    EXPECT_THAT(faces[0].object<ebs_FloatArr>(epi_POSE_INFO), ElementsAre(0, pan, 0, 1));
    EXPECT_NEAR(faces[0].boundingBox().width(), 113, 0.15 * 113);
    expectEyes(faces[0].spatialGraph(epi_TOOLKIT_GRAPH), 8);
  }
  // However sure the detector is, the confidence is at most 1.
  make(ebs_changed(multiPoseDetector(), "factor = 2", "factor = 1000"));
  const std::vector<epi_CommonDCR> faces = find(portraitE);
  ASSERT_EQ(faces.size(), 1);
  EXPECT_EQ(faces[0].confidence(), 1);
}

TEST_F(vfr_FaceFinders, RefuseWhatTheyCannotUse) {
  make(faceFinder("NULL"));
  EXPECT_FALSE(moduleE->canExecute("set max objects"));
  EXPECT_THAT(ert_messageOf([&] { find(portraitE); }), HasSubstr("detector is missing"));
  EXPECT_THAT(ert_messageOf([&] { execute("set region", 10, 10, 5, 20); }),
              HasSubstr("Invalid scan region: xMin = 10, yMin = 10, xMax = 5, yMax = 20"));
  make(faceFinder(kEyes + " "));
  EXPECT_THAT(ert_messageOf([&] { find(portraitE); }),
              HasSubstr("incorrect detector attached (egp_SpatialGraph); must"));
  const std::string multiPose = multiPoseDetector();
  const size_t first = multiPose.find("vpf_PyramidSatDetector"), last = multiPose.find("ref distance scale = ebs");
  const auto with = [&](const std::string& detector) {
    return multiPose.substr(0, first) + detector + " " + multiPose.substr(last);
  };
  EXPECT_THAT(ert_messageOf([&] { make(with(detector("NULL", "vpf_PyramidSatDetector"))); }),
              HasSubstr("detector has no feature"));
  EXPECT_THAT(ert_messageOf([&] { make(with(detector(kFace))); }), HasSubstr("must be vpf_PyramidSatDetector"));
}
