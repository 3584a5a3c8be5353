/*
 * Checks that a scan revisor finds a face again near its old landmarks, and how it narrows its
 * detector for that. The detector notes the ranges it is given, and these are compared with the
 * numbers that follow from the size and pose of the old landmarks. The same revisor then meets
 * three cases that must end in a confidence of -1.
 */
#include "tracking/vtr/Revisor.h"

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "tracking/vde/Pose.h"
#include "tracking/vde/TestDetector.h"
#include "tracking/vtr/Library.h"

namespace {

using testing::HasSubstr;

// Also writes down the ranges, and begins with a detection that is none, as detectors need not sort.
class NotingDetector : public vde_TestDetector {
 public:
  using vde_TestDetector::vde_TestDetector;

  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override {
    vde_DetInfoArr found;
    vde_TestDetector::process(imageA, regionA, found);
    // Code that took the first entry instead of the best one would end up with this -0.5.
    infoArrA = vde_DetInfoArr{vde_DetInfo({0, 0, 1}, -0.5)};
    infoArrA.append(found);
    return infoArrA.size();
  }
  bool changeRange(float minDistA, float maxDistA) override { return note(rangeE, minDistA, maxDistA); }
  bool changeRollRange(float startA, float extentA) override { return note(rollE, startA, extentA); }
  bool changePanRange(float startA, float extentA) override { return note(panE, startA, extentA); }

  ets_Float2DVec rangeE, rollE, panE;

 private:
  static bool note(ets_Float2DVec& noteA, float aA, float bA) {
    noteA = {aA, bA};
    return true;
  }
};

TEST(ScanRevisor, FindsTheFaceAgainNearby) {
  vtr_initLib();
  const eim_ByteImage patch = vde_testPatch(1, 12);
  eim_ByteImage image(eim_testPicture(120, 90));
  vde_paste(image, patch, 40, 30, 1.5);
  vde_paste(image, patch, 90, 60);  // another face, which is stronger but far away

  // The landmarks of the last image: 3 pixels beside the face.
  egp_SpatialGraph graph = egp_testGraph({{43, 30, 0}, {61, 48, 0}}), out;
  graph.principalMatE = vde_poseMat({0, 20, 10}, vde_ROLL_TILT_PAN);

  vtr_ScanRevisor revisor;
  revisor.regionE.scaleE = 2;
  revisor.refDistanceE.set(1, 2, 0);
  revisor.sizeRatioE = 4;
  revisor.rollRangeE = 20;
  revisor.panRangeE = 30;
  EXPECT_THAT(ert_messageOf([&] { revisor.process(image, graph, out); }), HasSubstr("no detector specified"));
  NotingDetector detector(patch);
  revisor.setDetector(&detector);
  EXPECT_GT(revisor.process(image, graph, out), 0.5);
  EXPECT_LT((out.node(0).posE - ets_Float3DVec(40, 30, 0)).norm(), 1);
  EXPECT_LT((out.node(1).posE - ets_Float3DVec(58, 48, 0)).norm(), 1);
  // The patch of 12 pixels is pasted at 1.5 times its size, so its corners are 18 pixels apart in
  // x and y. A size ratio of 4 means from half to twice that distance, about 12.7 to 50.9.
  const float distance = 18 * std::sqrt(2.0f);
  EXPECT_EQ(detector.rangeE, ets_Float2DVec(distance / 2, distance * 2));
  // The pairs are start and extent: 0 and 20 are centred on 10, 5 and 30 on 20, the angles of the
  // pose above.
  EXPECT_LT((detector.rollE - ets_Float2DVec(0, 20)).norm(), 1e-3);
  EXPECT_LT((detector.panE - ets_Float2DVec(5, 30)).norm(), 1e-3);

  // Lost: nothing there, outside the image, or of unknown size. Then the detector is left alone.
  EXPECT_EQ(revisor.process(eim_ByteImage(eim_testPicture(120, 90)), graph, out), -1);
  // Cleared after the empty picture, so the check at the end covers the two later calls alone.
  detector.rangeE = {};
  egp_SpatialGraph outside = graph;
  outside.translate(ets_Float3DVec(500, 0, 0));
  EXPECT_EQ(revisor.process(image, outside, out), -1);
  revisor.refDistanceE.set(1, 3, 0);
  EXPECT_EQ(revisor.process(image, graph, out), -1);
  EXPECT_EQ(detector.rangeE, ets_Float2DVec());
}

}  // namespace
