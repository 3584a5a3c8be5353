#include "tracking/vde/TrackerModule.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/TestImages.h"
#include "tracking/vde/Library.h"
#include "tracking/vde/Pose.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Reports the tracks that it is given, and writes down what it is asked.
class ToldTracker : public vde_Tracker {
 public:
  void reset() override { note("reset"); }
  int32 process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const override {
    note(imageA.classId().name(), timeStampA);
    infoArrA = tracksE;
    return tracksE.size();
  }
  bool setRegion(const ets_IntRect& regionA) override { return note("region", regionA.vecMin.x, regionA.vecMax.y); }
  bool setScaleRange(float aA, float bA) override { return note("scale", aA, bA); }
  bool setRollRange(float aA, float bA) override { return note("roll", aA, bA); }
  bool setPanRange(float aA, float bA) override { return note("pan", aA, bA); }
  bool setTiltRange(float aA, float bA) override { return note("tilt", aA, bA); }
  bool setSensitivity(float aA) override { return note("sensitivity", aA); }
  bool setSmoothness(float aA) override { return note("smoothness", aA); }
  bool setQuality(float aA) override { return note("quality", aA); }
  void attachSharedData(ebs_Object& dataA) override { sharedE = &dataA; }

  vde_TrackInfoArr tracksE;
  const ebs_Object* sharedE = nullptr;
  mutable std::string noteE;

 private:
  bool note(const char* nameA, double aA = 0, double bA = 0) const {
    noteE = ebs_String::fromFormat("%s %g %g", nameA, aA, bA).string();
    return true;
  }
};

vde_TrackInfo track(int32 idA, float confA, float xA) {
  egp_SpatialGraph graph;
  for (const float offset : {-10, 10}) graph.addNode().posE = {xA + offset, 50, 0};
  graph.principalMatE = vde_poseMat({10, 20, 30}, vde_ROLL_TILT_PAN);
  return {graph, idA, confA};
}

epi_CommonDCR carrierOf(const eim_Image& imageA) {
  epi_CommonDCR carrier;
  imageA >> carrier;
  return carrier;
}

TEST(TrackerModule, HandsOutOneTrackAfterTheOther) {
  vde_initLib();
  const auto tracker = ert_make<ToldTracker>();
  tracker->tracksE = {track(7, 0.8, 30), track(9, -1, 80)};
  vde_TrackerModule module;
  EXPECT_THAT(ert_messageOf([&] { module.in(carrierOf(eim_ByteImage(8, 8))); }), HasSubstr("detector is missing"));
  module.trackerE.share(tracker);
  module.sharedDataE.share(ert_make<ebs_IntObj>());

  epi_CommonDCR carrier = carrierOf(eim_ByteImage(8, 8));
  module.in(carrier);
  EXPECT_EQ(tracker->noteE, "eim_ByteImage -1 0");
  EXPECT_EQ(tracker->sharedE, module.sharedDataE.ptr());
  const epi_CommonDCR first = module.out(), second = module.out(), end = module.out();
  EXPECT_TRUE(first.approved());
  EXPECT_EQ(first.trackID(), 7);
  EXPECT_FLOAT_EQ(first.confidence(), 0.9);
  EXPECT_EQ(first.boundingBox().center(), ets_Float2DVec(30, 50));
  const ebs_FloatArr& pose = first.object<ebs_FloatArr>(epi_POSE_INFO);
  for (const int32 i : {0, 1, 2}) EXPECT_NEAR(pose[i], 10 * (i + 1), 1e-3);
  for (const epi_DCRID id : {epi_MAIN_SPATIAL_GRAPH, epi_TOOLKIT_GRAPH}) {
    EXPECT_EQ(first.spatialGraph(id), tracker->tracksE[0].graphE);
  }
  EXPECT_FALSE(second.approved());
  EXPECT_EQ(second.trackID(), 9);
  EXPECT_EQ(second.confidence(), 0);
  EXPECT_FALSE(end.approved());
  EXPECT_EQ(end.confidence(), 0);

  carrier.setAcquisitionTime(2.5);
  module.passColorImageE = true;
  module.in(carrier);
  EXPECT_EQ(tracker->noteE, "eim_ByteImage 2.5 0");
  module.in(carrierOf(eim_testPicture(8, 8)));
  EXPECT_EQ(tracker->noteE, "eim_SegmLCByteImage -1 0");
  module.reset();
  EXPECT_EQ(tracker->noteE, "reset 0 0");
  EXPECT_FALSE(module.out().approved());

  // What a module before it refused passes unchanged.
  carrier.setConfidence(0.25);
  carrier.setApproved(false);
  EXPECT_EQ(module.in(carrier).out().confidence(), 0.25);
  ebs_testStreams(tracker->tracksE);
}

TEST(TrackerModule, PassesCommandsOn) {
  vde_initLib();
  vde_TrackerModule module;
  const auto tracker = ert_make<ToldTracker>();
  module.trackerE.share(tracker);
  const int32 region[] = {3, 4, 5, 6}, reversed[] = {3, 4, 2, 6};
  EXPECT_FALSE(module.canExecute("set region"));
  EXPECT_THAT(ert_messageOf([&] { module.execute("set region", region); }), HasSubstr("no function matches command"));
  module.allowRegionChangeE = module.allowRollChangeE = module.allowPanChangeE = module.allowTiltChangeE = true;
  module.allowSensitivityChangeE = module.allowSmoothnessChangeE = module.allowQualityChangeE = true;

  const struct {
    const char* command;
    float values[2];
    const char* note;
  } cases[] = {
      {"set range", {40, 20}, "scale 40 40"},      {"set scale range", {20, 40}, "scale 20 40"},
      {"set roll", {30}, "roll -30 60"},           {"set roll range", {-10, 5}, "roll -10 15"},
      {"set pan range", {-10, 20}, "pan -10 30"},  {"set tilt range", {3, 1}, "tilt 3 0"},
      {"set sensitivity", {2}, "sensitivity 2 0"}, {"set smoothness", {0.5}, "smoothness 0.5 0"},
      {"set quality", {1.5}, "quality 1.5 0"},
  };
  for (const auto& [command, values, note] : cases) {
    EXPECT_TRUE(module.canExecute(command));
    EXPECT_EQ(module.execute(command, values), nullptr);
    EXPECT_EQ(tracker->noteE, note);
  }
  module.execute("set region", region);
  EXPECT_THAT(ert_messageOf([&] { module.execute("set region", reversed); }),
              HasSubstr("xMin = 3, yMin = 4, xMax = 2"));
  EXPECT_EQ(tracker->noteE, "region 3 6");
}

}  // namespace
