#include "foundation/ebs/ObjectTest.h"
#include "images/eim/SegmLCByteImage.h"
#include "mathematics/egp/TestGraph.h"
#include "recognition/vpi/Coders.h"
#include "recognition/vpt/GraphCode.h"
#include "recognition/vpt/JpvPreCue.h"
#include "recognition/vpt/Library.h"
#include "recognition/vpt/SclPreCue.h"

namespace {

using testing::ElementsAreArray;
using testing::HasSubstr;

// A head with eyes, nose and mouth; nodes 0 and 1 are the eyes.
egp_SpatialGraph head() {
  return egp_testGraph({{-30, -20, 0}, {30, -20, 0}, {0, 10, -30}, {-20, 35, -5}, {20, 35, -5}}, 0);
}

// The head's landmarks in a picture of 640 x 640, and the picture with a bright spot at each.
egp_SpatialGraph landmarks(float scaleA, float degreesA) {
  egp_SpatialGraph graph = head();
  for (int32 i = 0; i < graph.nodeCount(); ++i) graph.node(i).posE.z = 0;
  graph.rotateXY(degreesA * M_PI / 180, {});
  graph.scale(scaleA, {});
  graph.translate(ets_Float3DVec(320, 320, 0));
  return graph;
}

eim_ByteImage spots(const egp_SpatialGraph& graphA) {
  const float radius = 0.3f * graphA.nodeDistance(0, 1);
  eim_ByteImage image(640, 640);
  image.fill(0);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const ets_Float2DVec at = graphA.node(i).posE.xy();
    for (int32 y = int32(at.y - radius); y < at.y + radius; ++y) {
      for (int32 x = int32(at.x - radius); x < at.x + radius; ++x) {
        const float light = 255 * (1 - (ets_Float2DVec(x, y) - at).norm() / radius);
        if (light > image.row(y)[x]) image.row(y)[x] = uint8(light);
      }
    }
  }
  return image;
}

// The centre of light around each node is the node.
void expectSpotsAtNodes(const evc_PreCue& preCueA) {
  eim_ByteImage image;
  egp_SpatialGraph graph;
  preCueA.getByteImage(image);
  preCueA.getGraph(graph);
  ASSERT_EQ(graph.nodeCount(), 5);
  const int32 radius = int32(0.22f * graph.nodeDistance(0, 1));
  for (int32 i = 0; i < 5; ++i) {
    const ets_Float2DVec at = graph.node(i).posE.xy();
    ets_Double2DVec sum;
    double light = 0;
    for (int32 y = int32(at.y) - radius; y <= at.y + radius; ++y) {
      for (int32 x = int32(at.x) - radius; x <= at.x + radius; ++x) {
        if (!image.rect().inside(x, y) || image.row(y)[x] < 60) continue;
        light += image.row(y)[x];
        sum += ets_Double2DVec(x, y) * image.row(y)[x];
      }
    }
    ASSERT_GT(light, 0) << i;
    EXPECT_LT((sum * (1 / light) - ets_Double2DVec(at)).norm(), 1) << i;
  }
}

TEST(PreCue, HoldsTheFaceAtItsSizeWithItsLandmarks) {
  vpt_initLib();
  vpt_JpvPreCueCreator creator;
  creator.refGraphE = head();
  for (const bool upright : {false, true}) {
    creator.uprightE = upright;
    const egp_SpatialGraph face = landmarks(2.3, 30);
    vpt_JpvPreCue preCue;
    creator.createPreCue(spots(face), face, 7, preCue);
    SCOPED_TRACE(upright);
    expectSpotsAtNodes(preCue);
    egp_SpatialGraph graph;
    preCue.getGraph(graph);
    EXPECT_NEAR(graph.nodeDistance(0, 1), 60, 1.5);
    EXPECT_EQ(preCue.id(), 7);
    EXPECT_EQ(preCue.binarySize(), ebs_streamOf(preCue, esm_IO_BINARY).size());
    if (!upright) continue;
    EXPECT_EQ(preCue.width(), 200);
    EXPECT_NEAR(graph.node(0).posE.y, graph.node(1).posE.y, 1);
  }
  vpt_JpvPreCue preCue;
  egp_SpatialGraph blind = head();
  blind.node(0).idE = 9;
  creator.refGraphE = blind;
  EXPECT_THAT(ert_messageOf([&] { creator.createPreCue(eim_ByteImage(9, 9), landmarks(1, 0), 1, preCue); }),
              HasSubstr("no eye nodes"));
}

TEST(PreCue, KeepsTheColours) {
  vpt_initLib();
  const egp_SpatialGraph face = landmarks(1, 0);
  eim_SegmLCByteImage colors;
  colors.size(640, 640);
  colors.yImage().fill(100);
  colors.uvImage().size(640, 640);
  colors.uvImage().fill({60, 180});
  vpt_JpvPreCueCreator creator;
  creator.refGraphE = head();
  creator.coderE.uvScaleE = 0.5;
  vpt_JpvPreCue preCue;
  creator.createPreCue(colors, face, 1, preCue);
  eim_UVByteImage chrominance;
  preCue.getUVByteImage(chrominance);
  EXPECT_EQ(chrominance.rect(), ets_IntRect(0, 0, 200, 240));
  EXPECT_NEAR(chrominance.row(120)[100].uE, 60, 3);
  EXPECT_NEAR(chrominance.row(120)[100].vE, 180, 3);
}

TEST(SclPreCue, ReducesLargeFacesAlone) {
  vpt_initLib();
  vpt_SclPreCueCreator creator;
  creator.refGraphE = head();
  creator.refDistanceE = 30;
  creator.refWidthE = 100;
  creator.refHeightE = 120;
  // Threshold, size of the face, width of the cut-out.
  constexpr struct {
    float threshold, scale;
    int32 width;
  } kCases[] = {{1.2, 0.55, 111}, {1.2, 1.5, 100}, {2, 1.75, 117}};
  for (const auto& test : kCases) {
    creator.sclThrE = test.threshold;
    const egp_SpatialGraph face = landmarks(test.scale, 0);
    vpt_SclPreCue preCue;
    creator.createPreCue(spots(face), face, 3, preCue);
    SCOPED_TRACE(test.scale);
    EXPECT_NEAR(preCue.width(), test.width, 1);
    expectSpotsAtNodes(preCue);
  }
}

TEST(GraphCode, GivesTheStoredBytes) {
  const uint8 kEmpty[] = {0x28, 0, 0, 0,    0,    0, 0x15, 0x80, 0x81, 0,    2, 0x80,
                          0x81, 0, 2, 0x80, 0x81, 0, 8,    0x80, 3,    0x14, 0, 0};
  EXPECT_THAT(vpt_graphEncode(egp_SpatialGraph()), ElementsAreArray(kEmpty));
  egp_SpatialGraph graph = egp_testGraph({{1.5, -2, 0}});
  graph.node(0).groupsE = 0x80000001;
  const egp_SpatialGraph decoded = vpt_graphDecode(vpt_graphEncode(graph));
  EXPECT_TRUE(decoded.hasSameFields(graph));
  ebs_ByteArr bytes(44);
  EXPECT_THAT(ert_messageOf([&] { vpt_graphDecode(vpi_rlEncode(bytes)); }), HasSubstr("size mismatch"));
}

}  // namespace
