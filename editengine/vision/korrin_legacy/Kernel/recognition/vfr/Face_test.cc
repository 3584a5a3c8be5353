#include "recognition/vfr/Face.h"

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfr/ToolkitGraphCreator.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ToolkitGraph : public testing::Test {
 protected:
  ToolkitGraph() {
    vfr_initLib();
    egp_SpatialGraph face = egp_testGraph({{10, 20, 0}, {30, 20, 0}, {20, 40, 0}});
    for (int32 i = 0; i < 3; ++i) face.node(i).idE = 3 + 2 * i;
    carrierE.set(epi_MAIN_SPATIAL_GRAPH, face);
    carrierE.setApproved(true);
  }

  ebs_IntArr idsOf(const ebs_IntArr& wantedA) {
    creatorE.idArrE = wantedA;
    return creatorE.in(carrierE).out().spatialGraph(epi_TOOLKIT_GRAPH).nodeIdArr();
  }

  epi_CommonDCR carrierE;
  vfr_ToolkitGraphCreator creatorE;
};

TEST_F(ToolkitGraph, BeginsWithTheWantedNodes) {
  EXPECT_THAT(idsOf({5}), ElementsAre(5, 3, 7));
  EXPECT_THAT(idsOf({7, 3}), ElementsAre(7, 3, 5));
  EXPECT_THAT(idsOf({7, 5, 3}), ElementsAre(7, 5, 3));
  EXPECT_EQ(carrierE.object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX), ets_FloatRect(10, 20, 30, 40));
  EXPECT_THAT(ert_messageOf([&] { idsOf({4}); }), HasSubstr("id '4' not found in graph"));
  creatorE.maxNodesE = 1;
  EXPECT_THAT(ert_messageOf([&] { idsOf({3, 5}); }), HasSubstr("extracted 1 of 2 requested nodes"));
}

// The layout has a node more than the face, which is twice as large.
TEST_F(ToolkitGraph, CarriesALayoutOntoTheFace) {
  egp_SpatialGraph layout = egp_testGraph({{0, 0, 0}, {10, 0, 0}, {5, 10, 0}, {5, 0, 0}});
  for (int32 i = 0; i < 4; ++i) layout.node(i).idE = 3 + 2 * i;
  creatorE.outGraphRefE = layout;
  const epi_CommonDCR result = creatorE.in(carrierE).out();
  const egp_SpatialGraph& graph = result.spatialGraph(epi_TOOLKIT_GRAPH);
  ASSERT_EQ(graph.nodeCount(), 4);
  EXPECT_LT((graph.node(3).posE - ets_Float3DVec(20, 20, 0)).norm(), 0.01);
}

TEST(Face, IsScaledByItsEyes) {
  egp_SpatialGraph graph = egp_testGraph({{0, 0, 0}, {10, 0, 0}, {5, 20, 0}});
  EXPECT_THAT(ert_messageOf([&] { vfr_setEyeDistance(graph, 50); }), HasSubstr("reference graph has no eye nodes"));
  for (int32 i = 0; i < 3; ++i) graph.node(i).idE = i;
  vfr_placeReference(graph, 50, 129);
  EXPECT_FLOAT_EQ(vfr_eyeDistance(graph), 50);
  EXPECT_LT((graph.center() - ets_Float3DVec(64, 64, 0)).norm(), 1e-3);
}

TEST(Face, TurnedPicturesKeepTheirCorners) {
  eim_ByteImage image(40, 20), turned;
  std::fill(image.begin(), image.end(), 0);
  image.row(3)[35] = 255;
  const ets_Float2DAlt alt = vfr_rotateImage(image, turned, float(M_PI / 2));
  EXPECT_EQ(turned.rect(), ets_IntRect(0, 0, 20, 40));
  const ets_Float2DVec spot = alt.map({35, 3});
  EXPECT_GT(turned.row(std::lrint(spot.y))[std::lrint(spot.x)], 100);
  EXPECT_NE(vfr_imageStamp(image, 32000), vfr_imageStamp(turned, 32000));
}

}  // namespace
