#include "recognition/vfr/QualityFilter.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/Sep2DConvolution.h"
#include "mathematics/egp/TestGraph.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfr/TestFace.h"

namespace {

using testing::ElementsAre;

const vfr_Quality& judge(const vfr_QualityFilter& filterA, const eim_ByteImage& imageA,
                         const egp_SpatialGraph& graphA) {
  epi_CommonDCR carrier;
  imageA >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, graphA);
  carrier.set(epi_TOOLKIT_BOUNDING_BOX, graphA.boundingBox());
  filterA.in(carrier);
  return filterA.quality();
}

// Mixes each pixel with its neighbours.
void blur(eim_ByteImage& imageA) {
  eim_Sep2DConvolution filter;
  filter.xKernelE = filter.yKernelE = {0.25f, 0.5f, 0.25f};
  eim_FloatImage result;
  filter.transform(eim_FloatImage(imageA), result);
  imageA = result;
}

}  // namespace

TEST(vfr_QualityFilter, FindsBlurredFacesLessSharp) {
  vfr_initLib();
  vfr_TestFace face("astronaut");
  vfr_QualityFilter filter;
  filter.refGraphE = vfr_testReference(128);
  filter.featureNodeOnOffE = {1, 1, 1, 1, 1};
  float last = judge(filter, face.image, face.graph).frequencyRatio;
  for (int32 times = 1; times <= 8; ++times) {
    blur(face.image);
    const float ratio = judge(filter, face.image, face.graph).frequencyRatio;
    EXPECT_LT(ratio, last) << "blurred " << times << " times";
    last = ratio;
  }
}

// A gray face with a bright line, which begins beside the first landmark. It has a landmark more than the reference.
TEST(vfr_QualityFilter, FindsOverexposedPlaces) {
  vfr_initLib();
  const egp_SpatialGraph graph = egp_testGraph({{20, 20, 0}, {100, 20, 0}, {100, 100, 0}, {20, 100, 0}});
  egp_SpatialGraph face = egp_testGraph({{60, 60, 0}});
  face.node(0).idE = 9;
  for (int32 i = 0; i < graph.nodeCount(); ++i) face.addNode() = graph.node(i);
  vfr_QualityFilter filter;
  filter.refGraphE = graph;
  filter.scaleFactorE = 1;
  filter.featureNodeOnOffE = {1, 2, -1, 0};
  filter.outputFurtherInfoE = true;
  const struct {
    int32 pixels;
    int32 gray;
    bool saturated;
  } cases[] = {{20, 201, false}, {21, 200, false}, {21, 201, true}};
  for (const auto& [pixels, gray, saturated] : cases) {
    SCOPED_TRACE(pixels * 1000 + gray);
    eim_ByteImage image(128, 128);
    image.fill(100);
    std::fill_n(image.row(21) + 21, pixels, gray);
    const vfr_Quality& quality = judge(filter, image, face);
    EXPECT_EQ(quality.saturatedCount, pixels);
    EXPECT_EQ(quality.saturated, saturated);
    EXPECT_THAT(quality.nodeFlags, ElementsAre(!saturated, 1, 1, 1));
    EXPECT_EQ(std::count(quality.saturationMask.begin(), quality.saturationMask.end(), 0), saturated ? pixels : 0);
    EXPECT_EQ(quality.minimum, 100);
    EXPECT_EQ(quality.maximum, gray);
    EXPECT_EQ(quality.levelBits, 2);
    // One of nine pixels is brighter; the difference has 7 bits.
    const float difference = gray - 100;
    EXPECT_NEAR(quality.nodeMean, 100 + difference / 9, 1e-3);
    EXPECT_NEAR(quality.contrast, difference * difference * 8 / 81 / 49, 1e-3);
    EXPECT_LT((quality.graph.node(2).posE - graph.node(2).posE).norm(), 1e-3);
  }
}
