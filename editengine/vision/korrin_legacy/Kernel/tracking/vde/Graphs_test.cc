#include "foundation/ebs/ObjectTest.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/TestImages.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/Estimators.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/Library.h"
#include "tracking/vde/Pose.h"
#include "tracking/vde/RefDistance.h"
#include "tracking/vde/StdGraphMerger.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Nodes with the given ids at x = the id times the step.
egp_SpatialGraph row(std::initializer_list<int32> idsA, float stepA) {
  egp_SpatialGraph graph;
  for (const int32 id : idsA) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = id;
    node.posE.x = id * stepA;
  }
  return graph;
}

TEST(Graphs, HaveDistancesAndBoxes) {
  vde_initLib();
  const egp_SpatialGraph graph = row({1, 2, 3}, 10);
  EXPECT_EQ(vde_RefDistance(1, 3, 0).distance(graph), 20);
  EXPECT_EQ(vde_RefDistance(3, 4, 0).distance(graph), -1);
  EXPECT_EQ(vde_RefDistance(3, 3, 0).distance(graph), -1);

  vde_BoxParam param;
  EXPECT_EQ(param.box({}), ets_FloatRect());
  param.aspectRatioE = 2;
  param.scaleE = std::sqrt(1.5f) * 2;  // the landmarks are sqrt( 200 / 3 ) from their centre
  param.offsetE = {0.5, 0};
  param.poseOffsetE = {0, 0.25, 0};
  const ets_FloatRect box = param.box(graph);
  EXPECT_NEAR(box.vecMin.x, 10, 1e-4);
  EXPECT_NEAR(box.vecMax.x, 50, 1e-4);
  EXPECT_NEAR(box.vecMin.y, 0, 1e-4);
  EXPECT_NEAR(box.vecMax.y, 10, 1e-4);
  ebs_testStreams(param);
  const ebs_ObjectPtr older = ebs_objectFrom("vde_BoxParam 1.00 { aspect ratio = 3 scale = 2 offset = ( 1, 2 ) }");
  EXPECT_EQ(dynamic_cast<vde_BoxParam&>(*older).offsetE, ets_Float2DVec(1, 2));
}

TEST(Graphs, AreMerged) {
  vde_initLib();
  const egp_SpatialGraph a = row({1, 2}, 10), b = row({2, 3}, 20);
  vde_StdGraphMerger merger;
  merger.nodeBalanceE = 0.25;
  const auto merged = [&] {
    std::vector<std::pair<int32, float>> nodes;
    const egp_SpatialGraph graph = merger.merge(a, b);
    for (int32 i = 0; i < graph.nodeCount(); ++i) nodes.emplace_back(graph.node(i).idE, graph.node(i).posE.x);
    return nodes;
  };
  EXPECT_THAT(merged(), ElementsAre(std::pair(1, 10), std::pair(2, 25)));
  merger.useUnmatched1E = false;
  merger.useUnmatched2E = true;
  EXPECT_THAT(merged(), ElementsAre(std::pair(2, 25), std::pair(3, 60)));
  const ebs_ObjectPtr read = ebs_objectFrom("vde_StdGraphMerger 1.00 node balance = 0.75");
  EXPECT_EQ(dynamic_cast<vde_StdGraphMerger&>(*read).nodeBalanceE, 0.75);
}

TEST(Graphs, GiveSurfacesTheirPose) {
  vde_initLib();
  egp_SpatialGraph face = row({1, 2}, 10);
  face.principalMatE = vde_poseMat({0, 0, 90}, vde_ROLL_PAN_TILT);
  vde_StdSurfaceEstimator estimator;
  EXPECT_THAT(ert_messageOf([&] { estimator.surface(face); }), HasSubstr("graphE not defined"));
  estimator.graphE = row({5}, 1);
  const egp_SpatialGraph surface = estimator.surface(face);
  EXPECT_NEAR(surface.node(0).posE.y, 5, 1e-5);
  EXPECT_EQ(surface.principalMatE, face.principalMatE);
}

TEST(DownscaleImageTrafo, TakesTheMeansOfSquares) {
  vde_initLib();
  // A square of 3 x 3 whose sum is the first pixel's value, and leftovers.
  for (const auto& [first, factor, mean] : {std::tuple(13, 3, 1), {14, 3, 2}, {10, 2, 3}, {9, 2, 2}, {7, 1, 7}}) {
    eim_ByteImage image(7, 8), out;
    image.row(1)[2] = first;
    egp_SpatialGraph graph;
    vde_DownscaleImageTrafo({2, 1, 100, 100}, factor).process(image, row({2, 4}, 1), out, graph);
    EXPECT_EQ(out.width(), 5 / factor);
    EXPECT_EQ(out.height(), 7 / factor);
    EXPECT_EQ(out[0], mean);
    EXPECT_EQ(graph.node(1).posE.x, 2.0f / factor);
    EXPECT_EQ(graph.node(0).posE.y, -1.0f / factor);
  }
  const eim_RGBByteImage picture = eim_testPicture(41, 33);
  eim_RGBByteImage out;
  vde_DownscaleImageTrafo({}, 4).process(picture, {}, out);
  ASSERT_EQ(out.size(), 10 * 8);
  double green = 0;
  for (int32 i = 0; i < 16; ++i) green += picture.row(4 + i / 4)[8 + i % 4].gE / 16.0;
  EXPECT_NEAR(out.row(1)[2].gE, green, 0.5);
  eim_ByteImage gray;
  EXPECT_THAT(ert_messageOf([&] { vde_DownscaleImageTrafo({}, 4).process(picture, {}, gray); }),
              HasSubstr("(eim_RGBByteImage) --> (eim_ByteImage)"));
  EXPECT_THAT(ert_messageOf([&] { vde_DownscaleImageTrafo({}, 0).process(picture, {}, out); }),
              HasSubstr("factorE (0) must be larger 0"));
}

}  // namespace
