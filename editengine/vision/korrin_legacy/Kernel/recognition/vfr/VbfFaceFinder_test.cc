#include "recognition/vfr/VbfFaceFinder.h"

#include <numbers>

#include "network_detectors/vbf/TestTarget.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "recognition/vfr/Library.h"

namespace {

using testing::HasSubstr;

// A finder for the target, with rolls in steps of 10 degrees.
ebs_ObjectPtr finderOf(const vbf_TestTarget& targetA) {
  const std::string finder = ebs_changed(ebs_streamOf(vfr_VbfFaceFinder(), esm_IO_TEXT), "ebs_ObjectRef to NULL",
                                         "ebs_ObjectRef to " + targetA.detector());
  return ebs_objectFrom(ebs_changed(finder, "step angle deg =  0", "step angle deg =  10"));
}

// Sees a face in the upper left corner of every image.
class CornerDetector : public vde_Detector {
 public:
  int32 width() const override { return 10; }
  int32 height() const override { return 10; }
  int32 process(const eim_Image&, const ets_IntRect&, vde_DetInfoArr& infoArrA) const override {
    infoArrA = vde_DetInfoArr{vde_DetInfo({0, 0, 1}, 0.5)};
    return 1;
  }
};

}  // namespace

TEST(vfr_RollSearch, FindsFacesOnlyWithinTheImage) {
  vfr_initLib();
  vfr_RollSearch search(45);
  search.setRange(45, "");
  vde_DetInfoArr infos;
  EXPECT_EQ(search.process(CornerDetector(), eim_ByteImage(100, 100), infos), 3);
  // The corners of the turned images lie outside.
  for (const vde_DetInfo& info : infos) EXPECT_EQ(info.actE, info.rollE == 0 ? 0.5 : -1);
}

TEST(vfr_VbfFaceFinder, FindsATurnedAndEnlargedPatchInAPhotograph) {
  vfr_initLib();
  const vbf_TestTarget target;
  eim_ByteImage photo(vlf_testPhoto("coffee"));
  ets_Float2DAlt toPhoto;
  toPhoto.rotation(20 * std::numbers::pi / 180, {12, 12});
  toPhoto = ets_Float2DAlt({1.7, 0, 0, 1.7}, {310, 150}) * toPhoto;
  target.paste(photo, toPhoto);

  const ebs_ObjectPtr object = finderOf(target);
  auto& finder = dynamic_cast<vfr_VbfFaceFinder&>(*object);
  const auto find = [&] {
    epi_CommonDCR carrier;
    photo >> carrier;
    return finder.in(carrier).out();
  };
  const float range[] = {15, 30}, roll = 30;
  finder.execute("set range", range);
  EXPECT_FALSE(find().approved());
  finder.execute("set roll", &roll);
  const epi_CommonDCR found = find();
  ASSERT_TRUE(found.approved());
  EXPECT_LT((found.boundingBox().center() - toPhoto.map({12, 12})).norm(), 2);
  const egp_SpatialGraph& graph = found.spatialGraph(epi_TOOLKIT_GRAPH);
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_LT((graph.node(i).posE.xy() - toPhoto.map(target.kLandmarks[i])).norm(), 2);
  }
  EXPECT_FALSE(finder.out().approved());
}

TEST(vfr_VbfFaceFinder, RefusesWrongCommands) {
  vfr_initLib();
  vfr_VbfFaceFinder finder;
  const struct {
    const char* command;
    float values[2];
    const char* reason;
  } cases[] = {
      {"set range", {20, 40}, "detector is missing"},
      {"set roll", {-1}, "roll angle must be positive or zero"},
      {"set roll", {30}, "module is not configured for roll adjustment (slantStepAngleDegE == 0)"},
      {"set roll step range", {0, 30}, "roll step must be positive"},
      {"set roll step range", {0.001, 180}, "too many roll steps"},
      {"set region", {}, "no function matches command 'set region'"},
  };
  for (const auto& [command, values, reason] : cases) {
    EXPECT_THAT(ert_messageOf([&] { finder.execute(command, values); }), HasSubstr(reason));
  }
  // How many angles come of a range, and the first of them.
  const struct {
    float step, range;
    const char* fields;
  } rolls[] = {
      {10, 30, "-30 10 7"}, {25, 30, "-25 25 3"}, {10, 4, "0 10 0"}, {10, 200, "-180 10 37"}, {10, 0, "0 10 0"}};
  for (const auto& [step, range, fields] : rolls) {
    const float values[] = {step, range};
    finder.execute("set roll step range", values);
    float start = 0, stepFound = 0;
    int32 steps = 0;
    const std::string text = ebs_streamOf(finder, esm_IO_TEXT);
    std::sscanf(text.c_str() + text.find("slant start"),
                "slant start angle deg = %f slant step angle deg = %f slant steps = %i", &start, &stepFound, &steps);
    EXPECT_STREQ(ebs_String::fromFormat("%g %g %i", start, stepFound, steps).c_str(), fields);
  }
}
