#include "patch_detectors/vlf/ScanDetector.h"

#include <fstream>
#include <sstream>

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/CompactRectFeature.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "tracking/epi/ModuleList.h"

namespace {

constexpr char kCascades[] = FACE_TEST_DATA "/cascades/";

struct Face {
  ets_Float3DVec leftEye, rightEye;
  float roll;
};

// What the module finds, as an application asks for it.
std::vector<Face> facesIn(const epi_Module& moduleA, const eim_ByteImage& imageA) {
  std::vector<Face> faces;
  epi_CommonDCR carrier;
  imageA >> carrier;
  for (moduleA.in(carrier); (carrier = moduleA.out()).approved();) {
    const auto& graph = carrier.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
    faces.push_back({graph.node(0).posE, graph.node(1).posE, carrier.object<ebs_FloatArr>(epi_POSE_INFO)[2]});
  }
  return faces;
}

// The detector in a text, with its files in their place.
ert_TmplPtr<vde_Detector> detectorIn(ebs_String textA) {
  return ert_TmplPtr(&dynamic_cast<vde_Detector&>(*ebs_objectFrom(textA.replace("./", kCascades).string())));
}

// The test model's with one part replaced. Small faces take the longest, and the portrait's is large.
ert_TmplPtr<vde_Detector> faceDetector(const std::string& fromA = "", const std::string& toA = "",
                                       const std::string& sectionHeightA = "0") {
  std::ostringstream stream;
  stream << std::ifstream(std::string(kCascades) + "face_detector.txt").rdbuf();
  ebs_String text = stream.str();
  if (!fromA.empty()) {
    EXPECT_TRUE(text.find(fromA.c_str()));
    text.replace(fromA.c_str(), toA.c_str());
  }
  text.replace("section height = 0", ("section height = " + sectionHeightA).c_str());
  return detectorIn(text.replace("min distance = 15", "min distance = 30"));
}

// One of the older class, with a cascade for prescreening.
ert_TmplPtr<vde_Detector> olderDetector(const std::string& preA, const std::string& mainA,
                                        const std::string& channelsA = R"("reference;", "roll 90;")",
                                        const std::string& sizeA = "20", const std::string& scaleStepA = "1.1") {
  return detectorIn("vlf_ChannelDetector 1.03 patch size = ( " + sizeA + ", " + sizeA + R"( )
      min default scale = 3.4 max default scale = -1 default hit limit = 10
      default clipped stages = 0 min variance = 0 scale step = )" +
                    scaleStepA + R"( border width = 0 border height = 0
      border softening = 0 use border in eff max scale = false section height = 0 overlap thr = 0.5
      outlier roll dev = 180 outlier log scale dev = 1 outlier center dev = 1 roll refinement = true
      ref graph = "./eyes.txt" ref id 1 = 0 ref id 2 = 1
      feature table: "face" = ( )" +
                    preA + R"( change: "active stages = 8;", )" + mainA + R"( ) end_of_table
      channel table: "face" : ( )" +
                    channelsA + " ) end_of_table");
}

const std::string kCascade = "\"./face.txt\"";

}  // namespace

class vlf_ScanDetectors : public testing::Test {
 protected:
  void SetUp() override { vlf_initLib(); }

  // The detections around the portrait's face.
  vde_DetInfoArr detect(const vde_Detector& detectorA) const {
    vde_DetInfoArr infos;
    const int32 count = detectorA.process(photoE, ets_IntRect(130, 30, 330, 230), infos);
    EXPECT_EQ(count, infos.size());
    return infos;
  }
  void expectFace(const vde_DetInfoArr& infosA) const {
    ASSERT_EQ(infosA.size(), 1);
    EXPECT_GT(infosA[0].actE, 0);
    EXPECT_NEAR(infosA[0].ulsE.x, 179.9f, 6);
    EXPECT_NEAR(infosA[0].ulsE.y, 69.3f, 6);
    EXPECT_NEAR(infosA[0].ulsE.z * 20, 91.3f, 12);
  }

  const eim_ByteImage photoE{vlf_testPhoto("astronaut")};
};

TEST_F(vlf_ScanDetectors, FindTheFaceOfAPortraitAndNoneElsewhere) {
  epi_ModuleList model;
  model.readFile(FACE_TEST_DATA "/assets/face_detection/PFFprec_505_frontalonly.emd");
  const float range[] = {30, 1000}, roll = 45, allRolls = 180;
  model.execute("set range", range);
  model.execute("set roll", &roll);
  const std::vector<Face> faces = facesIn(model, photoE);
  ASSERT_EQ(faces.size(), 1);
  EXPECT_LT((faces[0].leftEye - ets_Float3DVec(203.6f, 101.1f, 0)).norm(), 6);
  EXPECT_LT((faces[0].rightEye - ets_Float3DVec(246.4f, 103.6f, 0)).norm(), 6);
  for (const char* photo : {"chelsea", "coins", "motorcycle_left"}) {
    EXPECT_TRUE(facesIn(model, eim_ByteImage(vlf_testPhoto(photo))).empty()) << photo;
  }

  // On its side the face is only found when all rolls are asked for.
  eim_ByteImage turned(256, 256);
  for (int32 y = 0; y < 256; ++y) {
    for (int32 x = 0; x < 256; ++x) turned.row(y)[x] = photoE.row(255 - x)[96 + y];
  }
  EXPECT_TRUE(facesIn(model, turned).empty());
  model.execute("set roll", &allRolls);
  const std::vector<Face> turnedFaces = facesIn(model, turned);
  ASSERT_EQ(turnedFaces.size(), 1);
  EXPECT_FLOAT_EQ(turnedFaces[0].roll, 90);
  EXPECT_LT((turnedFaces[0].leftEye - ets_Float3DVec(255 - 101.1f, 203.6f - 96, 0)).norm(), 6);
}

TEST_F(vlf_ScanDetectors, AgreeHoweverTheyAreBuilt) {
  vlf_CompactRectFeature feature;
  feature.readFile((std::string(kCascades) + "face.txt").c_str());
  const std::string tree =
      "vlf_Tree 1.00 root = " + kCascade + " specs = " + ebs_streamOf(feature.specs(), esm_IO_TEXT);
  // The first stages on a grid of two pixels, and for more rolls.
  vlf_Specs specs = feature.specs();
  specs.transDevE = 1;
  specs.rollDevE = 45;
  feature.specs(specs);
  feature.activeStages(8);
  ert_TmplArr<uint8> bytes;
  feature.writeBytes(bytes, esm_IO_BINARY);
  std::ofstream(std::string(kCascades) + "prescan.emd")
      .write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const std::string prescan = "\"./prescan.emd\"",
                    preChannels = "pre channels = vlf_ChannelArr 1.00 feature list = ebs_ObjectList ";

  const auto plain = faceDetector(), twoStages = faceDetector(preChannels, preChannels + prescan),
             older = olderDetector(prescan, kCascade);
  for (const auto& detector : {plain, twoStages, older}) {
    expectFace(detect(*detector));
    // The whole cascade is not made for such rolls.
    detector->changeRollRange(40, 10);
    const vde_DetInfoArr none = detect(*detector);
    ASSERT_EQ(none.size(), 1);
    EXPECT_EQ(none[0].actE, -1);
    detector->changeRollRange(-45, 90);
  }
  // With a few rows of integral images at a time, fewer windows are looked at together.
  const auto sliding = faceDetector("", "", "23"),
             slidingStages = faceDetector(preChannels, preChannels + prescan, "23");
  EXPECT_TRUE(detect(*sliding)[0].hasSameFields(detect(*plain)[0]));
  EXPECT_TRUE(detect(*slidingStages)[0].hasSameFields(detect(*twoStages)[0]));

  // A tree runs whole, whatever the sensitivity.
  for (const auto& detector : {faceDetector(kCascade, tree), olderDetector(prescan, tree)}) {
    expectFace(detect(*detector));
    detector->changeSensitivity(20);
    EXPECT_GT(detect(*detector)[0].actE, 0);
  }
}

TEST_F(vlf_ScanDetectors, KeepTheirModelThroughChanges) {
  const auto model = faceDetector("internal sensitivity = -12", "internal sensitivity = 0");
  vde_Detector& detector = *model;
  detector.changeSensitivity(4);
  const vde_DetInfoArr before = detect(detector);
  for (const float distance : {50, 40, 35}) {
    detector.setRange(distance, 1000);
    detector.changeRollRange(-distance, 2 * distance);
    detect(detector);
  }
  detector.setRange(30, 1e20f);
  detector.changeRollRange(-45, 90);
  const vde_DetInfoArr after = detect(detector);
  ASSERT_EQ(after.size(), before.size());
  EXPECT_EQ(after[0].hitE, before[0].hitE);

  EXPECT_TRUE(detector.addExclusion(ets_IntRect(200, 90, 250, 140)));
  for (const vde_DetInfo& info : detect(detector)) {
    EXPECT_TRUE((info.box(20, 20) & ets_FloatRect(200, 90, 250, 140)).isEmpty());
  }
  EXPECT_TRUE(detector.clearExclusions());
  EXPECT_EQ(detect(detector).size(), before.size());
}

TEST_F(vlf_ScanDetectors, RefuseModelsThatWouldNotEnd) {
  const struct {
    const char* from;
    const char* to;
    const char* message;
  } cases[] = {{"scale step = 1.1", "scale step = 1", "scale step"},
               {"ref id 2 = 1", "ref id 2 = 0", "Could not determine reference distance"},
               {"border height = 4", "border height = 32", "borderHeightE >= 32"},
               {"section height = 0", "section height = 19", "sectionHeightE (19) too low"},
               {"patch size = ( 20, 20 )", "patch size = ( 20, 24 )", "patch size mismatch"},
               {kCascade.c_str(), "", "no active channels"}};
  for (const auto& [from, to, message] : cases) {
    const auto detector = faceDetector(from, to);
    EXPECT_THAT(ert_messageOf([&] { detect(*detector); }), testing::HasSubstr(message));
  }

  // A cascade without stages, which accepts every window.
  const auto cascade = [](const std::string& sizeA, const std::string& transDevA) {
    return "vlf_CompactRectFeature 1.00 patch width = " + sizeA + " patch height = " + sizeA +
           " inv area = 0.01 min variance = 0 stage size arr = ebs_ShortArr ( ) rej thr arr = ebs_FloatArr ( ) fpr arr "
           "= ebs_FloatArr ( ) specs = vlf_Specs 1.00 tilt = 0 pan = 0 roll = 0 tilt dev = 0 pan dev = 0 roll dev = 15 "
           "trans dev = " +
           transDevA + " scale dev = 0 active stages = 0 ";
  };
  const struct {
    int32 channels;
    const char *size, *transDev;
    int32 region;
    const char* message;
  } searches[] = {{501, "20", "0.5", 60, "more than 1000 channels"},
                  {500, "20", "10", 60, "look at each pixel too often"},
                  {400, "100", "50", 300, "too many channels for so wide a grid"}};
  vde_DetInfoArr infos;
  for (const auto& [channels, size, transDev, region, message] : searches) {
    std::string instructions;
    for (int32 i = 0; i < channels; ++i) instructions += "\"reference;\" ";
    const auto detector = olderDetector(cascade(size, transDev), cascade(size, transDev), instructions, size, "1.01");
    detector->setRange(9, 1000);
    const auto search = [&] { detector->process(photoE, ets_IntRect(0, 0, region, region), infos); };
    EXPECT_THAT(ert_messageOf(search), testing::HasSubstr(message));
  }

  // Faces of any size and roll may be looked for in several poses, but not in a hundred.
  for (const int32 poses : {5, 100}) {
    std::string channels;
    for (int32 i = 0; i < poses; ++i) channels += cascade("20", "0.5");
    const auto detector = faceDetector(kCascade, channels);
    detector->setRange(0, 1000);
    detector->changeRollRange(-180, 360);
    detector->addExclusion(photoE.rect());  // what the windows show does not matter
    const auto search = [&] { detector->process(photoE, ets_IntRect(0, 0, 100, 100), infos); };
    if (poses == 5) {
      EXPECT_NO_THROW(search());
    } else {
      EXPECT_THAT(ert_messageOf(search), testing::HasSubstr("look at each pixel too often"));
    }
  }

  const auto acceptAll = [hits = vlf_HitList()]() mutable {
    while (true) hits.add(vlf_Opinion(), vlf_CompactRectFeature(), {}, 0);
  };
  EXPECT_THAT(ert_messageOf(acceptAll), testing::HasSubstr("too many windows"));
}
