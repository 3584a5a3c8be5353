#include "patch_detectors/vlf/Feature.h"

#include <sstream>

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/AngleMap.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/local/MirrorIds.h"

using testing::HasSubstr;

namespace {

// The text of a feature whose stages answer 1 each, whatever the window shows, and reject below 0.
std::string plainFeature(int32 stagesA, float rejThrA = 0) {
  std::ostringstream text;
  const auto array = [&](const char* nameA, float valueA) {
    text << nameA << " (";
    for (int32 i = 0; i < stagesA; ++i) text << " " << valueA;
    text << " ) ";
  };
  text << "vlf_CompactRectFeature 1.00 patch width = 4 patch height = 4 inv area = 0.0625 min variance = 0 ";
  array("stage size arr = ebs_ShortArr", 1);
  array("rej thr arr = ebs_FloatArr", rejThrA);
  text << "fpr arr = ebs_FloatArr ( ) specs = vlf_Specs 1.00 tilt = 0 pan = 0 roll = 0 tilt dev = 0 pan dev = 0 roll "
          "dev = 20 trans dev = 1 scale dev = 0 active stages = "
       << stagesA << "\n";
  for (int32 i = 0; i < stagesA; ++i) {
    text << "x = 0 y = 0 w = 1 h = 1 type = 0 arg offset = 0 arg weight = 0 act arr = ( 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, "
            "1, 1, 1, 1, 1, 1 ) act shift = 16\n";
  }
  return text.str();
}

}  // namespace

class vlf_Features : public testing::Test {
 protected:
  void SetUp() override {
    vlf_initLib();
    patchE.setImage(imageE, sumsE, squareSumsE);
  }

  vlf_Feature& read(const std::string& textA) {
    objectE = ebs_objectFrom(textA);
    return dynamic_cast<vlf_Feature&>(*objectE);
  }

  ebs_ObjectPtr objectE;
  const eim_ByteImage imageE{4, 4};
  eim_IntImage sumsE, squareSumsE;
  vlf_Patch patchE;
  vlf_Opinion opinionE;
};

TEST_F(vlf_Features, FlatWindowsHaveNoDeviation) {
  eim_ByteImage image(20, 24);
  for (int32 grey = 0; grey < 256; ++grey) {
    image.fill(static_cast<uint8>(grey));
    patchE.setImage(image, sumsE, squareSumsE);
    ASSERT_EQ(patchE.invSigma(1 / 480.0f, 0), 0) << grey;
  }
}

TEST_F(vlf_Features, SequencesGoOnFromFeatureToFeature) {
  vlf_Feature& sequence =
      read("vlf_Sequence 1.00 arr = ebs_ObjectArr { " + plainFeature(5) + plainFeature(7) + " } active size = 2");
  const struct { int32 request, active; } cases[] = {{8, 8}, {5, 5}, {3, 3}, {12, 12}, {20, 12}};
  for (const auto& [request, active] : cases) {
    sequence.activeStages(request);
    EXPECT_EQ(sequence.activeStages(), active);
    vlf_Opinion opinion;
    EXPECT_EQ(sequence.evaluate(patchE, opinion), vlf_Opinion::PASSED);
    EXPECT_EQ(opinion.stageE, active);
    EXPECT_EQ(opinion.activityE, active);
    EXPECT_EQ(opinion.confidenceE, active * (active + 1) / 2);
    EXPECT_EQ(sequence.activity(patchE), active);
  }
  // The fourth stage of the second feature meets an activity of 9.
  vlf_Feature& strict =
      read("vlf_Sequence 1.00 arr = ebs_ObjectArr { " + plainFeature(5) + plainFeature(7, 9.5f) + " } active size = 2");
  EXPECT_EQ(strict.accept(patchE), vlf_Opinion::REJECTED);
  EXPECT_EQ(read("vlf_Sequence 1.00 arr = ebs_ObjectArr { " + plainFeature(5) + " } active size = 0").accept(patchE),
            vlf_Opinion::REJECTED);
}

TEST_F(vlf_Features, TreesChooseTheirWayByActivity) {
  const std::string head = "vlf_Tree 1.00 root = vlf_Branch 1.00 eval = " + plainFeature(3);
  const std::string specs =
      " specs = vlf_Specs 1.00 tilt = 0 pan = 0 roll = 0 tilt dev = 0 pan dev = 0 roll dev = 0 trans dev = 0 scale dev "
      "= 0";
  const struct {
    const char* thr;
    int32 status;
    float activity;
  } cases[] = {{"3", vlf_Opinion::PASSED, 4}, {"3.5", vlf_Opinion::REJECTED, 3}};
  for (const auto& [thr, status, activity] : cases) {
    vlf_Feature& tree = read(head + "thr = " + thr + " pos = " + plainFeature(1) + " neg = NULL" + specs);
    EXPECT_EQ(tree.accept(patchE), status);
    EXPECT_EQ(tree.activity(patchE), activity);
    tree.roll(90);
    EXPECT_EQ(tree.specs().rollE, 90);
    EXPECT_THAT(ert_messageOf([&] { tree.atoms(); }), HasSubstr("function is not available in vlf_Tree"));
  }
}

TEST_F(vlf_Features, CommandsChangeFeatures) {
  vlf_Feature& feature = read(plainFeature(6));
  vlf_configure(feature, "roll 90; mirror hor; clip stages = 2; specs pan = 12.7;");
  EXPECT_EQ(feature.specs().rollE, -90);
  EXPECT_EQ(feature.specs().panE, 12);
  EXPECT_EQ(feature.activeStages(), 4);
  vlf_configure(feature, "roll = 90; clip stages = 9;");  // turns by 0
  EXPECT_EQ(feature.specs().rollE, -90);
  EXPECT_EQ(feature.activeStages(), 1);
  vlf_configure(feature, "active stages = all;");
  EXPECT_EQ(feature.activeStages(), 6);
  EXPECT_THAT(ert_messageOf([&] { vlf_configure(feature, "roll 90"); }), HasSubstr("must terminate with ';'"));
  EXPECT_THAT(ert_messageOf([&] { vlf_configure(feature, "mirror vert;"); }), HasSubstr("Could not parse"));
  EXPECT_THAT(ert_messageOf([&] { feature.roll(45); }), HasSubstr("angleA must be multiple of 90"));
}

TEST_F(vlf_Features, RefusesFeaturesThatWouldReadOutsideTheWindow) {
  const struct {
    const char* from;
    const char* to;
    const char* message;
  } cases[] = {{"patch width = 4", "patch width = 1", "Integrity test failed"},
               {"type = 0", "type = 19", "invalid type"},
               {"active stages = 2", "active stages = 3", "activeStagesE > stageSizeArrE.size()"},
               {"rej thr arr = ebs_FloatArr ( 0", "rej thr arr = ebs_FloatArr (", "rejThrArrE.size()"}};
  for (const auto& [from, to, message] : cases) {
    EXPECT_THAT(ert_messageOf([&] { read(ebs_changed(plainFeature(2), from, to)); }), HasSubstr(message));
  }
}

TEST_F(vlf_Features, ModelsSurviveStreams) {
  const std::string specs =
      "vlf_Specs 1.01 tilt = 1 pan = 2 roll = 3 tilt dev = 4 pan dev = 5 roll dev = 6 trans dev = 7 scale dev = 8 ref "
      "distance = vde_RefDistance 1.00 id1 = 9 id2 = 10 value = 11 ";
  const std::string
      answers = "act arr = ( 1, -2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16 ) act shift = 17 ",
      thresholds =
          "arg weight = 1.5 arg offset = 2.5 thr arr = ( 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15 ) " +
          answers;
  const std::string stages =
      "rej thr arr = ebs_FloatArr ( 3 ) fpr arr = ebs_FloatArr ( 4 ) specs = " + specs + "active stages = 1 ";
  const std::string models[] = {
      "vlf_CompactQuadFeature 1.00 patch width = 9 patch height = 8 min variance = 2 stage size arr = ebs_ShortArr ( 1 "
      ") " +
          stages + "x = 1 y = 2 w = 2 h = 1 sig = 5 " + thresholds,
      "vlf_CompactWaveFeature 1.00 patch width = 9 patch height = 8 min variance = 2 cols = 3 stage size arr = "
      "ebs_ShortArr ( 1 ) acc thr arr = ebs_FloatArr ( 9 ) " +
          stages + "x = 1 y = 2 w = 2 h = 1 kx = -3 ky = 4 gauss start = 5 gauss step = 6 " + thresholds,
      "vlf_ChannelDetector 1.03 patch size = ( 4, 5 ) min default scale = 1 max default scale = 2 default hit limit = "
      "3 default clipped stages = 4 min variance = 5 scale step = 6 border width = 7 border height = 8 border "
      "softening = 9 use border in eff max scale = true section height = 10 overlap thr = 11 outlier roll dev = 12 "
      "outlier log scale dev = 13 outlier center dev = 14 roll refinement = false ref graph = NULL ref id 1 = 15 ref "
      "id 2 = 16 feature table: \"a\" = ( " +
          plainFeature(2) +
          " ) end_of_table channel table: \"a\" : ( \"reference;\" ) end_of_table tilt map = vlf_AngleMap 1.00 anchor "
          "list: 1 -> 2 end_of_list",
      "vlf_LocalDetector 1.01 patch size = ( 4, 5 ) scan width = 1 scan height = 2 stride = 3 dense conf thr = 4 "
      "interpolated warping = false warp scale threshold = 5 ref graph = NULL scan data: \"b\" ( 6, 7 ) feature = " +
          plainFeature(1) +
          " end_of_data stage base = 8 outlier distance = 9 reset undetected positions = true keep input nodes = true "
          "specs = " +
          specs + "shape map = NULL",
  };
  for (const std::string& model : models) ebs_testStreams(*ebs_objectFrom(model));
}

TEST_F(vlf_Features, PosesTurnAndOverlapAroundTheCircle) {
  vlf_Specs specs;
  specs.rollDevE = 20;
  const struct { float roll, turned; } cases[] = {{270, -90}, {-200, 160}, {540, 180}, {1e30f, 120}};
  for (const auto& [roll, turned] : cases) {
    specs.rollE = 0;
    specs.roll(roll);
    EXPECT_EQ(specs.rollE, turned) << roll;
  }
  specs.rollE = 170;
  EXPECT_EQ(specs.rollOverlap(-180, 360), 30);
  EXPECT_EQ(specs.rollOverlap(-45, 90), -105);
  EXPECT_EQ(specs.rollOverlap(-180, 20), 10);
  EXPECT_TRUE(specs.matches(0, 0, -170, 0));
  EXPECT_FALSE(specs.matches(0, 0, -169, 0));
  specs.mirror(90);
  EXPECT_EQ(specs.rollE, 10);
}

TEST_F(vlf_Features, AnglesAndLandmarksAreMapped) {
  const ebs_ObjectPtr map = ebs_objectFrom("vlf_AngleMap 1.00 anchor list: 30 -> 40 end_of_list");
  const struct { float from, to; } angles[] = {{15, 20}, {-15, -20}, {60, 65}, {0, 0}};
  for (const auto& [from, to] : angles) EXPECT_FLOAT_EQ(dynamic_cast<const vlf_AngleMap&>(*map).map(from), to);

  ebs_IntAssoc names;
  names.add("LeftEye", 4);
  names.add("RightEye", 9);
  names.add("LeftEar", 5);
  names.add("Nose", 6);
  EXPECT_THAT(vlf_leftRightIdMap(names), testing::ElementsAre(4, 9));
  EXPECT_EQ(vlf_mirrorId(names, 9), 4);
  EXPECT_EQ(vlf_mirrorId(names, 5), 5);
  EXPECT_EQ(vlf_mirrorId(names, 6), 6);
}
