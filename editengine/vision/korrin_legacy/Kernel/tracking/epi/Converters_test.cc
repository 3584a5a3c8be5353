#include "tracking/epi/Converters.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/TestImages.h"
#include "mathematics/egp/TestGraph.h"
#include "tracking/epi/AltCnv.h"
#include "tracking/epi/CopyCnv.h"
#include "tracking/epi/CrpRszCnv.h"
#include "tracking/epi/GraphCnvs.h"
#include "tracking/epi/Library.h"
#include "tracking/epi/SectionCnvs.h"

namespace {

using testing::HasSubstr;

// A face upright at 0.
egp_SpatialGraph face() { return egp_testGraph({{-30, -20, 0}, {30, -20, 0}, {0, 5, 0}, {-20, 30, 0}, {22, 33, 0}}); }

// A carrier with a dark image that has a bright spot at each node.
epi_CommonDCR carrierWithSpots(const egp_SpatialGraph& graphA) {
  eim_ByteImage image(240, 200);
  std::fill(image.begin(), image.end(), 0);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const ets_Float2DVec at = graphA.node(i).posE.xy();
    for (int32 y = 0; y < image.height(); ++y) {
      for (int32 x = 0; x < image.width(); ++x) {
        const double light = 255 - 40 * (ets_Float2DVec(x, y) - at).norm();
        if (light > image.row(y)[x]) image.row(y)[x] = ebs_toInt32(light);
      }
    }
  }
  epi_CommonDCR carrier;
  image >> carrier;
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBoxE = graphA.boundingBox();
  carrier.set(epi_MAIN_SPATIAL_GRAPH, graphA);
  return carrier;
}

// Each node lies in the middle of a spot.
void expectNodesOnSpots(epi_CommonDCR& carrierA) {
  const auto& image = carrierA.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const egp_SpatialGraph& graph = carrierA.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    const ets_Int2DVec at = ets_Int2DVec().import(graph.node(i).posE.xy(), ebs_ROUND);
    ets_Double2DVec sum;
    double light = 0;
    for (int32 y = at.y - 8; y <= at.y + 8; ++y) {
      for (int32 x = at.x - 8; x <= at.x + 8; ++x) {
        if (!image.rect().inside(x, y)) continue;
        light += image.row(y)[x];
        sum += ets_Double2DVec(x, y) * image.row(y)[x];
      }
    }
    ASSERT_GT(light, 0) << i;
    EXPECT_LT((sum * (1 / light) - ets_Double2DVec(graph.node(i).posE.xy())).norm(), 1) << i;
  }
  const eim_ImageInfo& info = carrierA.imageInfo(epi_MAIN_IMAGE_INFO);
  EXPECT_LT((info.boundingBoxE.vecMin - graph.boundingBox().vecMin).norm(), 0.1);
  EXPECT_LT((info.boundingBoxE.vecMax - graph.boundingBox().vecMax).norm(), 0.1);
}

TEST(Converters, MoveImageAndLandmarksTogether) {
  epi_initLib();
  egp_SpatialGraph turned = face();
  turned.rotateXY(0.5, {});
  turned.translate(ets_Float3DVec(130, 90, 0));
  const epi_CommonDCR original = carrierWithSpots(turned);
  epi_CommonDCR carrier;
  carrier.beginResult(original.entries());

  epi_CrpRszCnv crop;
  crop.imageSectionTypeE = epi_GRAPH_BOUNDING_BOX;
  crop.widthE = 150;
  crop.heightE = 120;
  carrier = crop.in(carrier).out();
  expectNodesOnSpots(carrier);
  EXPECT_EQ(carrier.image(epi_MAIN_BYTE_IMAGE).rect(), ets_IntRect(0, 0, 150, 120));

  carrier = epi_PosCorCnv().in(carrier).out();
  expectNodesOnSpots(carrier);
  const egp_SpatialGraph upright = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  EXPECT_NEAR(upright.principalAngle(), 0, 1e-5);
  EXPECT_NEAR(upright.node(0).posE.y, upright.node(1).posE.y, 0.5);

  // Another layout: fewer landmarks, in another order and of another size.
  epi_SpcGrpCnv layout;
  EXPECT_THAT(ert_messageOf([&] { layout.in(carrier); }), HasSubstr("cannot access output graph"));
  layout.outputGraphE = egp_testGraph({{22, 33, 0}, {0, 5, 0}, {-30, -20, 0}});
  EXPECT_THAT(ert_messageOf([&] { layout.in(carrier); }), HasSubstr("cannot access input reference graph"));
  layout.inputReferenceGraphE = face();
  carrier = layout.in(carrier).out();
  EXPECT_EQ(carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH).nodeCount(), 3);
  expectNodesOnSpots(carrier);

  // Other results of the image still have it as it was.
  EXPECT_EQ(original.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 240);
  EXPECT_EQ(original.spatialGraph(epi_MAIN_SPATIAL_GRAPH), turned);
}

TEST(AltCnv, BringsAFaceIntoItsPlace) {
  epi_initLib();
  egp_SpatialGraph turned = face(), place = face();
  turned.transform(ets_rotationMat({0, 0, 0.5}) * 1.2, {});
  turned.translate(ets_Float3DVec(130, 90, 0));
  place.translate(ets_Float3DVec(70, 50, 0));
  epi_CommonDCR carrier = carrierWithSpots(turned);

  epi_AltCnv converter;
  converter.dstRefObjRefE = place;
  converter.pairsE.append({epi_MAIN_BYTE_IMAGE, epi_MAIN_BYTE_IMAGE});
  converter.pairsE.append({epi_USER1, epi_USER2});
  converter.pairsE.append({epi_MAIN_SPATIAL_GRAPH, epi_MAIN_SPATIAL_GRAPH});
  converter.pairsE.append({epi_MAIN_IMAGE_INFO, epi_MAIN_IMAGE_INFO});
  ebs_testStreams(converter);
  converter.in(carrier);
  expectNodesOnSpots(carrier);
  const egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    EXPECT_LT((graph.node(i).posE - place.node(i).posE).norm(), 1e-3);
  }
  carrier.set(epi_USER1, ets_FloatRectObj());
  EXPECT_THAT(ert_messageOf([&] { converter.in(carrier); }),
              HasSubstr("object of id 'epi_USER1' is 'ets_FloatRectObj' and cannot be converted"));
}

TEST(AltCnv, AlignsWhatHasABoxOrPoints) {
  epi_initLib();
  const auto graph = [](const ets_FloatRect& rectA) {
    return egp_testGraph({ets_Float3DVec(rectA.vecMin), ets_Float3DVec(rectA.vecMax)});
  };
  const auto cluster = [](const ets_FloatRect& rectA) {
    ege_Cluster2D points;
    points.add(rectA.vecMin);
    points.add(rectA.vecMax);
    return points;
  };
  const ets_FloatRect from(10, 20, 30, 40), to(0, 0, 40, 40);
  eim_ImageInfo info;
  info.boundingBoxE = from;
  const ebs_ObjectRef sources[] = {ebs_ObjectRef(info), ebs_ObjectRef(cluster(from)), ebs_ObjectRef(graph(from))};
  const ebs_ObjectRef references[] = {ebs_ObjectRef(to), ebs_ObjectRef(cluster(to)), ebs_ObjectRef(graph(to))};
  epi_AltCnv converter;
  converter.altTypeE = ets_TRANS_SCALE;
  converter.postAltRefE = ets_Float2DAlt(ets_Float2DMat(1, 0, 0, 1), {5, 0});
  epi_CommonDCR carrier;
  for (const ebs_ObjectRef& source : sources) {
    for (const ebs_ObjectRef& reference : references) {
      SCOPED_TRACE(std::string(source->classId().name()) + " onto " + reference->classId().name());
      carrier.set(epi_MAIN_SPATIAL_GRAPH) = source;
      converter.dstRefObjRefE = *reference;
      converter.in(carrier);
      const auto& alt = carrier.object<ets_Float3DAlt>(epi_TEMP_ALT);
      EXPECT_LT((alt.map({10, 20, 0}) - ets_Float3DVec(5, 0, 0)).norm(), 1e-4);
      EXPECT_LT((alt.map({30, 40, 0}) - ets_Float3DVec(45, 40, 0)).norm(), 1e-4);
    }
  }
  converter.dstRefObjRefE = ebs_IntObj();
  EXPECT_THAT(ert_messageOf([&] { converter.in(carrier); }), HasSubstr("references unhandled object 'ebs_IntObj'"));
  converter.dstRefObjRefE = to;
  carrier.set(epi_MAIN_SPATIAL_GRAPH) = ebs_IntObj();
  EXPECT_THAT(ert_messageOf([&] { converter.in(carrier); }), HasSubstr("is not comparable to object"));
}

TEST(CrpRszCnv, FindsItsRegion) {
  epi_initLib();
  epi_CommonDCR carrier;
  eim_testNoise<eim_ByteImage>(640, 480) >> carrier;
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBoxE = {200, 100, 300, 240};
  epi_CommonDCR result;
  const auto roi = [&](const epi_CrpRszCnv& converterA) {
    result.beginResult(carrier.entries());
    converterA.in(result);
    return result.object<ets_FloatRectObj>(epi_MAIN_ROI).rectE;
  };
  epi_CrpRszCnv converter;
  EXPECT_EQ(roi(converter), ets_FloatRect(150, 70, 350, 270));
  // There are no landmarks: the box serves.
  converter.imageSectionTypeE = epi_GRAPH_BOUNDING_BOX;
  EXPECT_EQ(roi(converter), ets_FloatRect(150, 70, 350, 270));
  converter.actionTypeE = epi_ENFORCE;
  EXPECT_THAT(ert_messageOf([&] { roi(converter); }),
              HasSubstr("input graph 'epi_MAIN_SPATIAL_GRAPH' not found in data carrier"));
  converter.imageSectionTypeE = epi_WHOLE_IMAGE;
  converter.lockAspectRatioE = false;
  EXPECT_EQ(roi(converter), ets_FloatRect(0, 0, 640, 480));
  converter.srcWidthE = converter.srcHeightE = 0.5;
  EXPECT_EQ(roi(converter), ets_FloatRect(160, 120, 480, 360));

  // Without scaling, partly outside the image: that part is toned down.
  converter = epi_CrpRszCnv();
  converter.cropOnlyE = true;
  carrier.imageInfo(epi_MAIN_IMAGE_INFO).boundingBoxE = {0, 0, 20.8, 41.2};
  EXPECT_EQ(roi(converter), ets_FloatRect(-53, -43, 75, 85));
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const auto& patch = result.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  EXPECT_EQ(patch.row(100)[100], image.row(57)[47]);
  for (int32 y = 0; y < 128; ++y) EXPECT_NEAR(patch.row(y)[0], patch.row(0)[0], 2);

  // What no memory holds, and what is no number.
  converter = epi_CrpRszCnv();
  converter.objectSizeRatioE = 1e-6;
  EXPECT_THAT(ert_messageOf([&] { roi(converter); }), HasSubstr("region of interest"));
  converter.objectSizeRatioE = 0;
  EXPECT_THAT(ert_messageOf([&] { roi(converter); }), HasSubstr("region of interest"));
  converter.widthE = 0;
  EXPECT_THAT(ert_messageOf([&] { roi(converter); }), HasSubstr("widthE = 0 is smaller or equal zero"));
  converter.widthE = 1 << 20;
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(converter, esm_IO_BINARY)); }), HasSubstr("too large"));
}

TEST(CopyCnv, RunsItsActionsInOrder) {
  epi_initLib();
  const ebs_ObjectPtr object = ebs_objectFrom(
      "epi_CopyCnv epi_CopyCnv version = 2.00\n"
      "copy MainByteImage epi_TEMP_IMAGE\n"
      "reference epi_MAIN_BYTE_IMAGE to epi_USER1\n"
      "copy epi_MAIN_BYTE_IMAGE to epi_MAIN_BYTE_IMAGE\n"
      "remove epi_MAIN_IMAGE_INFO\n"
      "end_of_list\n");
  ebs_testStreams(*object);
  epi_CommonDCR carrier;
  eim_testNoise<eim_ByteImage>(9, 7) >> carrier;
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO);
  const eim_ImagePtr image(&carrier.image(epi_MAIN_BYTE_IMAGE));
  dynamic_cast<epi_CopyCnv&>(*object).in(carrier);
  EXPECT_EQ(&carrier.image(epi_USER1), image.ptr());
  for (const epi_DCRID id : {epi_TEMP_IMAGE, epi_MAIN_BYTE_IMAGE}) {
    EXPECT_NE(&carrier.image(id), image.ptr());
    EXPECT_TRUE(carrier.image(id).hasSameFields(*image));
  }
  EXPECT_FALSE(carrier.contains(epi_MAIN_IMAGE_INFO));
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom("epi_CopyCnv epi_CopyCnv version = 2.00\nmove a to b\nend_of_list"); }),
              HasSubstr("unhandled command 'move a to b'"));
}

TEST(SectionCnvs, PrepareAnImageOnce) {
  epi_initLib();
  epi_CommonDCR carrier;
  eim_ByteImage image(60, 50);
  for (int32 i = 0; i < image.size(); ++i) image.begin()[i] = 100 + i % 60 / 2;
  image >> carrier;
  EXPECT_THAT(ert_messageOf([&] { epi_HstEquCnv().in(carrier); }),
              HasSubstr("input image info 'epi_MAIN_IMAGE_INFO' not found in data carrier"));
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBoxE = {10, 10, 50, 40};
  const auto pixel = [&](int32 x, int32 y) { return carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).row(y)[x]; };

  epi_HstEquCnv equalizer;
  equalizer.actionTypeE = epi_FALLBACK;
  equalizer.in(carrier);
  EXPECT_GT(pixel(49, 20) - pixel(10, 20), 200);
  EXPECT_TRUE(carrier.imageInfo(epi_MAIN_IMAGE_INFO).histogramEqualizationE);
  const eim_Image* const equalized = &carrier.image(epi_MAIN_BYTE_IMAGE);
  equalizer.in(carrier);
  EXPECT_EQ(&carrier.image(epi_MAIN_BYTE_IMAGE), equalized);

  epi_BckSupCnv suppressor;
  EXPECT_THAT(ert_messageOf([&] { suppressor.in(carrier); }),
              HasSubstr("void epi_BckSupCnv::inProcess() const: no bounding polygon available"));
  suppressor.imageSectionTypeE = epi_BOUNDING_BOX;
  suppressor.subBoundingBoxE = {0.5, 0, 1, 1};
  const int32 inside = pixel(45, 20);
  suppressor.in(carrier);
  EXPECT_EQ(pixel(45, 20), inside);
  EXPECT_NEAR(pixel(0, 20), pixel(5, 20), 2);  // far from the section all is even
  suppressor.imageSectionTypeE = epi_GRAPH_BOUNDING_BOX;
  EXPECT_THAT(ert_messageOf([&] { suppressor.in(carrier); }),
              HasSubstr("unhandled image section type epi_GRAPH_BOUNDING_BOX"));
}

}  // namespace
