#include "tracking/vtr/Flow.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/SegmLCByteImage.h"
#include "images/eim/TestImages.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vlf/test_model/Portrait.h"
#include "tracking/vtr/Library.h"
#include "tracking/vtr/TestTracker.h"

namespace {

using testing::HasSubstr;

// Where a point of the photograph lies in an image of the film, in which it moves, turns and grows evenly.
ets_Float2DAlt filmAlt(int32 indexA) {
  ets_Float2DAlt turn, zoom;
  turn.rotation(0.02f * indexA, {225, 110});
  zoom.setScaling(std::pow(1.01f, indexA), {225, 110});
  return ets_Float2DAlt({1, 0, 0, 1}, {2.5f * indexA - 125, 1.5f * indexA - 40}) * turn * zoom;
}

vtr_GaborFlow testFlow() { return dynamic_cast<const vtr_GaborFlow&>(*vtr_trackOf(vtr_testTracker()).flowE); }

TEST(GaborFlow, FollowsAKnownMotionAndNoticesItsEnd) {
  vtr_initLib();
  const eim_ByteImage photo(vlf_testPhoto("astronaut"));
  egp_SpatialGraph face = vlf_portrait::eyesBeside({}, {}), graph;
  face.mapXY(filmAlt(0));
  const vtr_GaborFlow flow = testFlow();
  for (int32 i = 0; i <= 30; ++i) {
    SCOPED_TRACE(i);
    eim_SegmLCByteImage image;  // flows take its luminance
    image.yImage().warp(photo, filmAlt(i), 320, 240);
    if (i == 0) {
      EXPECT_EQ(flow.process(image, graph), 0);
      flow.init(image, face);
    }
    EXPECT_GT(flow.process(image, graph), 0.4);
    const ets_Float2DAlt motion = filmAlt(i) * filmAlt(0).inverse();
    for (const int32 node : {0, 1}) {
      const ets_Float2DVec expected = motion.map(face.node(node).posE.xy());
      EXPECT_LT((graph.node(node).posE.xy() - expected).norm(), 0.5);
    }
    EXPECT_NEAR(graph.principalAngle(), 0.02 * i, 0.01);
  }
  EXPECT_LT(flow.process(eim_testNoise<eim_ByteImage>(320, 240), graph), 0);
}

TEST(GaborFlow, RefusesWhatItCannotFollow) {
  vtr_initLib();
  vtr_GaborFlow flow = testFlow();
  egp_SpatialGraph graph = *flow.refGraphE;
  EXPECT_THAT(ert_messageOf([&] { flow.process(eim_testPicture(64, 64), graph); }),
              HasSubstr("eim_ByteImage or eim_SegmLCByteImage required"));
  flow.yOffsE = INT32_MAX;
  flow.init(eim_ByteImage(64, 64), graph);
  EXPECT_LE(flow.process(eim_ByteImage(64, 64), graph), 0);
  flow.refDistanceE.id2E = 7;
  EXPECT_THAT(ert_messageOf([&] { flow.init(eim_ByteImage(64, 64), graph); }),
              HasSubstr("no distance between its nodes 0 and 7"));
}

TEST(GaborFlow, RefusesModelsThatWouldTakeTooLong) {
  vtr_initLib();
  const auto message = [](int32 vtr_GaborFlow::*field, int32 valueA) {
    vtr_GaborFlow flow = testFlow();
    flow.*field = valueA;
    return ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(flow, esm_IO_BINARY)); });
  };
  EXPECT_THAT(message(&vtr_GaborFlow::workWidthE, 1024), HasSubstr("work width 1024 is out of range for 32 wavelets"));
  EXPECT_THAT(message(&vtr_GaborFlow::dispIterationsE, 1000), HasSubstr("1000 disp iterations of 25 points"));
}

TEST(GaborFlow, ReadsItsFirstVersion) {
  vtr_initLib();
  std::string text = ebs_streamOf(vtr_GaborFlow(), esm_IO_TEXT);
  const auto replace = [&](const std::string& fromA, const std::string& toA, size_t lengthA) {
    ASSERT_NE(text.find(fromA), std::string::npos) << fromA;
    text.replace(text.find(fromA), lengthA, toA);
  };
  const size_t distance = text.find("ref distance"), width = text.find("work width");
  replace("ref distance", "ref distance = 40\n", width - distance);
  replace("track type", "", std::string::npos);
  replace("1.01", "1.00", 4);
  const ebs_ObjectPtr object = ebs_objectFrom(text);
  const auto& flow = dynamic_cast<const vtr_GaborFlow&>(*object);
  EXPECT_EQ(flow.refDistanceE.id2E, 1);
  EXPECT_EQ(flow.refDistanceE.valueE, 40);
  EXPECT_EQ(flow.trackTypeE, ets_RIGID);
}

}  // namespace
