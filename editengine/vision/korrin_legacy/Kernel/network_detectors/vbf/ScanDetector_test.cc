#include "network_detectors/vbf/ScanDetector.h"

#include "network_detectors/vbf/Library.h"
#include "network_detectors/vbf/TestTarget.h"

namespace {

using testing::HasSubstr;

const auto& detectorIn(const ebs_ObjectPtr& objectA) { return dynamic_cast<const vbf_Detector&>(*objectA); }

class vbf_ScanDetectors : public testing::Test {
 protected:
  void SetUp() override {
    vbf_initLib();
    for (const ets_Float3DVec& place : {kSmall, kLarge}) {
      targetE.paste(imageE, {{place.z, 0, 0, place.z}, place.xy()});
    }
  }

  static void expectPlace(const vde_DetInfo& infoA, const ets_Float3DVec& ulsA) {
    EXPECT_GT(infoA.actE, 0);
    EXPECT_NEAR(infoA.ulsE.x, ulsA.x, 2);
    EXPECT_NEAR(infoA.ulsE.y, ulsA.y, 2);
    EXPECT_NEAR(infoA.ulsE.z, ulsA.z, 0.1);
  }

  // Upper left corners and scales.
  const ets_Float3DVec kSmall{20, 30, 1}, kLarge{80, 60, 2};
  const vbf_TestTarget targetE;
  eim_ByteImage imageE{eim_testPicture(160, 130)};
};

TEST_F(vbf_ScanDetectors, FindTheirPatchAtEachScaleAndInRegions) {
  for (const char* const preScan : {"pre scan stride = 1 pre scan level = 0", "pre scan stride = 2 pre scan level = 1",
                                    "pre scan stride = 2 pre scan level = 0"}) {
    SCOPED_TRACE(preScan);
    const ebs_ObjectPtr object = ebs_objectFrom(targetE.detector(preScan));
    const vbf_Detector& detector = detectorIn(object);
    vde_DetInfoArr infos;
    ASSERT_EQ(detector.process(imageE, {}, infos), 2);
    std::sort(infos.begin(), infos.end(), [](const auto& a, const auto& b) { return a.ulsE.z < b.ulsE.z; });
    expectPlace(infos[0], kSmall);
    expectPlace(infos[1], kLarge);

    // Looking again at the places that were found confirms them, but none beside them.
    vde_DetInfoArr candidates = infos, confirmed;
    candidates.append(vde_DetInfo({5, 5, 2.9}, 1));
    candidates.append(vde_DetInfo({5, 5, 500}, 1));
    ASSERT_EQ(detector.verify(imageE, candidates, confirmed), 2);
    std::swap(candidates[0], candidates[1]);
    EXPECT_THAT(ert_messageOf([&] { detector.verify(imageE, candidates, confirmed); }), HasSubstr("not sorted"));

    ASSERT_EQ(detector.process(imageE, ets_IntRect(70, 50, 160, 130), infos), 1);
    expectPlace(infos[0], kLarge);
    // What is refused everywhere leaves one place of negative activity.
    ASSERT_EQ(detector.process(imageE, ets_IntRect(60, 0, 160, 50), infos), 1);
    EXPECT_LT(infos[0].actE, 0);
    EXPECT_GE(infos[0].ulsE.x, 60 - 6 * infos[0].ulsE.z);
  }
}

TEST_F(vbf_ScanDetectors, RefuseModelsThatTheyCannotRun) {
  const std::string text = targetE.detector();
  const struct {
    const char* from;
    const char* to;
    const char* reason;
  } cases[] = {
      {"scale step = 1.07177", "scale step = 1", "scale step"},
      {"min def scale = 1", "min def scale = 0", "min scale"},
      {"patch width = -1", "patch width = 20", "patch width inconsistent"},
      {"patch width = -1", "patch width = 1001", "patch width"},
      {"border width = 6", "border width = -1", "border width"},
  };
  for (const auto& [from, to, reason] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_changed(text, from, to)); }), HasSubstr(reason));
  }
  vde_DetInfoArr infos;
  EXPECT_THAT(ert_messageOf([&] { vbf_ScanDetector().process(imageE, {}, infos); }), HasSubstr("feature missing"));
  vbf_Scanner scanner;
  scanner.assign(eim_ByteImage(9, 9));
  EXPECT_THAT(ert_messageOf([&] { scanner.setBitParam({4, 1}); }), HasSubstr("scaled image is too small"));
  EXPECT_THAT(ert_messageOf([&] { scanner.setBitParam({1, 1}); }), HasSubstr("outer radius <= inner radius"));

  const ebs_ObjectPtr endless = ebs_objectFrom(ebs_changed(
      ebs_changed(text, "min def scale = 1", "min def scale = 0.1"), "border width = 6", "border width = 30000"));
  EXPECT_THAT(ert_messageOf([&] { detectorIn(endless).process(eim_ByteImage(40, 40), {}, infos); }),
              HasSubstr("each pixel too often"));
}

// Bits may leave many places to a look at the pixels. But no photo shows so many objects.
TEST_F(vbf_ScanDetectors, EndWhenTheirModelTakesEverythingForAnObject) {
  vbf_Scanner scanner;
  scanner.assign(eim_ByteImage(9, 9));
  vbf_Search search(scanner, {});
  const auto confirmMany = [&](int32 countA, float activityA) {
    for (int32 i = 0; i < countA; ++i) search.add({});
    search.confirmBy([=](const ets_Int2DVec&) { return activityA; });
    search.finishScale(1);
  };
  confirmMany(600'000, -1);
  EXPECT_THAT(ert_messageOf([&] { confirmMany(600'000, 1); }), HasSubstr("too many places"));
  EXPECT_THAT(ert_messageOf([&] { confirmMany(1'000'000, -1); }), HasSubstr("each pixel too often"));
}

}  // namespace
