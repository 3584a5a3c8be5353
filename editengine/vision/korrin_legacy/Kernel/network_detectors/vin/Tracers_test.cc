/*
 * Checks the tracers against results that can be worked out or computed another way: merged tiles
 * against one whole network, a warped input against the geometry, and corrections and limits
 * against fixed answers. Further tests follow shared networks through a sequence, its clone and
 * its stream, and make detectors stop when a network costs too much. The fixture supplies a photo
 * and repeatable pseudo-random weights; its seed moves on with each weight, so the order in which
 * layers are made matters.
 */
#include <fstream>
#include <sstream>

#include "foundation/ebs/ObjectSets.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/ets/FloatAlt.h"
#include "network_detectors/vin/Feature.h"
#include "network_detectors/vin/Layers.h"
#include "network_detectors/vin/Library.h"
#include "network_detectors/vin/NetTracer.h"
#include "network_detectors/vin/TileMergeTracers.h"
#include "network_detectors/vin/TracerSequence.h"
#include "patch_detectors/vlf/TiledDetector.h"
#include "patch_detectors/vlf/test_model/Photos.h"

using testing::HasSubstr;

namespace {

// Width and height differ, so that swapped axes would show.
constexpr int32 kTileWidth = 8, kTileHeight = 6;

struct Tracers : testing::Test {
  Tracers() {
    vin_initLib();
    photoE.copy(eim_ByteImage(vlf_testPhoto("astronaut")), ets_IntRect(150, 40, 301, 151));
  }

  // Weights as they are after training: their products with the input are about 1.
  template <class Layer>
  Layer withWeights(Layer layerA) {
    const int32 size = static_cast<int32>(layerA.shapeE.patchSize());
    for (int32 i = 0; i < layerA.shapeE.weightImages(); ++i) {
      vin_Image& weights = layerA.weightImageArrE.append();
      weights.size(size, 1);
      for (float& weight : weights) {
        seedE = ebs_randomInt(seedE);
        // The bracket lies between -1 and 1, and the root keeps sums of many products from growing
        // with their number. For a size of 12 the weights stay within about 0.58 of zero.
        weight = (seedE / 16 % 2001 / 1000.0f - 1) * 2 / std::sqrt(float(size));
      }
    }
    return layerA;
  }

  vin_FullLayer full(const vin_ImageSize& fAreaA, const vin_ImageSize& rAreaA) {
    vin_FullLayer layer;
    layer.shapeE = {.fAreaE = fAreaA, .rAreaE = rAreaA};
    return withWeights(layer);
  }

  // Three channels for each quarter of a tile, the same for an area of any number of tiles.
  vin_BundledConvLayer tiles(int32 columnsA, int32 rowsA) {
    vin_BundledConvLayer layer;
    vin_ConvShape& shape = layer.shapeE;
    shape.fBundleE = 1;
    shape.rBundleE = 3;
    shape.kernelSizeE = {kTileWidth / 2, kTileHeight / 2};
    // A step as large as the kernel means that no patch reaches into the next tile. Without that,
    // tiles run one by one could not give what the whole area gives.
    shape.stepE = {kTileWidth / 2, kTileHeight / 2};
    shape.fAreaE = {columnsA * kTileWidth, rowsA * kTileHeight};
    shape.rSizeE = {2 * columnsA, 2 * rowsA};
    // Three channels for each of two patches make 6 columns per tile: one tile gives 6 x 2, and 2
    // x 2 tiles give 12 x 4.
    shape.rAreaE = {6 * columnsA, 2 * rowsA};
    // Starting again from the same seed gives the layer for one tile and the layer for four the
    // same weights, on which the comparison of the networks rests.
    seedE = 5;
    return withWeights(layer);
  }

  eim_ByteImage photoE;
  uint32 seedE = 1;
};

vin_TanhLayer tanhLayer(const vin_ImageSize& areaA) {
  vin_TanhLayer layer;
  layer.rAreaE = areaA;
  return layer;
}

template <class... Layers>
vin_NetStack netOf(const Layers&... layersA) {
  vin_NetStack net;
  (net.layerArrE.append(layersA), ...);
  return net;
}

// Answers the same to any picture.
vin_NetTracer tracerThatAnswers(std::initializer_list<float> answersA) {
  ets_FloatAlt answers;
  answers.matE.size(4, static_cast<int32>(answersA.size()));
  // A zero matrix cancels the network's four results, so only the vector added to them is left as
  // the answers.
  answers.matE.fill(0);
  answers.vecE.size(static_cast<int32>(answersA.size()));
  std::copy(answersA.begin(), answersA.end(), answers.vecE.begin());
  vin_NetTracer tracer;
  tracer.netE = tanhLayer({2, 2});
  tracer.vecMapE = answers;
  return tracer;
}

// The whole network looks at the four tiles around each point of the grid anew. The grid begins outside the photo.
TEST_F(Tracers, TilesMakeTheVerdictsOfTheWholeNetwork) {
  const vin_NetStack tileNet = netOf(tiles(1, 1), tanhLayer({6, 2}));
  // Both networks below get copies of these two layers. Calling full again would draw other
  // weights, as the seed has moved on.
  const vin_FullLayer hidden = full({12, 4}, {5, 1}), last = full({5, 1}, {2, 1});
  const vin_NetStack mergeNet = netOf(hidden, tanhLayer({5, 1}), last);
  const vin_NetStack wholeNet = netOf(tiles(2, 2), tanhLayer({12, 4}), hidden, tanhLayer({5, 1}), last);

  vin_NetTracer whole, whole8;
  whole.netE = wholeNet;
  whole8.netE = *wholeNet.convertToInt8();
  vin_TileMergeScanTracer merged;
  merged.tileNetE = tileNet;
  merged.mergeNetE = mergeNet;
  vin_TileMergeScanInt8Tracer merged8;
  merged8.tileNetE = *tileNet.convertToInt8();
  merged8.mergeNetE = *mergeNet.convertToInt8();
  merged.actIndexE = merged8.actIndexE = whole.actIndexE = whole8.actIndexE = 1;
  whole.rejThrE = whole8.rejThrE = 0;
  // The copy differs in two ways: it runs its own four tiles for each point, and it finds its
  // networks by name in shared data.
  vin_TileMergeScanInt8Tracer alone8 = merged8;
  alone8.optimizedTilingE = false;
  ebs_ObjectSSet shared;
  shared.put("tile", *tileNet.convertToInt8());
  shared.put("merge", *mergeNet.convertToInt8());
  alone8.tileNetE = ebs_StringObj("tile");
  alone8.mergeNetE = ebs_StringObj("merge");
  // Must follow the assignments of the names, since each of them drops an attached network.
  alone8.attachSharedData(shared);

  // Half of what is left over beside whole tiles: a width of 151 would give 7 / 2, so 3. The first
  // tile begins a whole tile before that, at -5.
  const int32 left = photoE.width() % kTileWidth / 2, top = photoE.height() % kTileHeight / 2;
  const auto initTiling = [&](vlf_Tracer& tracerA, int32 xStepA) {
    tracerA.initTiling(photoE, left - kTileWidth, top - kTileHeight, xStepA, kTileHeight,
                       photoE.width() / kTileWidth + 1, photoE.height() / kTileHeight + 1);
  };
  vlf_WayPoint wayPoint;
  EXPECT_THAT(ert_messageOf([&] { merged.evaluate(photoE, wayPoint); }), HasSubstr("tiling has not been initialized"));
  EXPECT_THAT(ert_messageOf([&] { initTiling(merged, 9); }), HasSubstr("x-tile mismatch( 8 vs. 9)"));
  // 1299 steps make 1300 tiles in each direction, and with 12 results each about 20 million
  // values. The size is refused before a tile is run.
  EXPECT_THAT(ert_messageOf([&] { merged.initTiling(photoE, 0, 0, kTileWidth, kTileHeight, 1299, 1299); }),
              HasSubstr("the results of 1300 x 1300 tiles are too large"));
  // Needed even after the calls above, because a failed initTiling leaves no tiling behind.
  initTiling(merged, kTileWidth);
  initTiling(merged8, kTileWidth);

  const auto look = [&](const vlf_Tracer& tracerA, int32 xA, int32 yA) {
    // Activity and confidence are added to what the way point holds, so each look has to start
    // afresh.
    wayPoint.reset(ets_Float2DVec(xA, yA));
    EXPECT_EQ(tracerA.evaluate(photoE, wayPoint), wayPoint.statusE);
    return wayPoint;
  };
  int32 points = 0, accepted = 0;
  for (int32 y = top; y <= photoE.height(); y += kTileHeight) {
    for (int32 x = left; x <= photoE.width(); x += kTileWidth) {
      SCOPED_TRACE(testing::Message() << x << ", " << y);
      const vlf_WayPoint expected = look(whole, x, y), found = look(merged, x, y);
      // The float networks add up the same products but may round differently, so they get a small
      // tolerance. The int8 tracers must agree with the whole int8 network in every field, and
      // that network may stray from the float one by 0.1.
      ASSERT_NEAR(found.activityE, expected.activityE, 1e-4);
      ASSERT_NEAR(found.confidenceE, expected.confidenceE, 1e-4);
      ASSERT_EQ(found.statusE, expected.statusE);
      const vlf_WayPoint expected8 = look(whole8, x, y);
      ASSERT_TRUE(look(merged8, x, y).hasSameFields(expected8));
      ASSERT_TRUE(look(alone8, x, y).hasSameFields(expected8));
      ASSERT_NEAR(expected8.activityE, expected.activityE, 0.1);
      ++points;
      accepted += found.statusE == 0;
    }
  }
  // Without a mixture of verdicts, a tracer that always accepts or always rejects could pass the
  // comparison.
  EXPECT_GT(accepted, points / 10);
  EXPECT_LT(accepted, points * 9 / 10);
  // This point lies beyond the grid, so the merge network's area would reach outside the stored
  // results.
  EXPECT_THAT(ert_messageOf([&] { look(merged, 1000, 0); }), HasSubstr("does not fit into image"));
  alone8.detachSharedData(shared);
  EXPECT_THAT(ert_messageOf([&] { look(alone8, left, top); }), HasSubstr("tile-net missing"));
}

// On a slope of light, each pixel tells where it was.
TEST_F(Tracers, SeeTheObjectUpright) {
  eim_ByteImage slope(120, 120);
  // Brightness is x + y, at most 119 + 119 = 238, which still fits into a byte.
  for (int32 i = 0; i < slope.size(); ++i) slope[i] = i % 120 + i / 120;
  vin_NetTracer tracer;
  tracer.warpInputE = true;
  vlf_WayPoint wayPoint;
  wayPoint.posE = {50, 60};
  wayPoint.rollE = 30;
  // The scale is a decimal logarithm: 10 to the power of 0.176 is 1.5.
  wayPoint.lScaleE = 0.17609126f;  // 1.5 times as large as in the reference graph
  vin_Int8Image input;
  tracer.createInput(slope, wayPoint, {20, 10}, input);
  for (int32 i = 0; i < input.size(); ++i) {
    // Offsets from the input's middle, pixel ( 10, 5 ), in pixels of the slope. The factor 1.5 is
    // the object's scale.
    const double x = 1.5 * (i % 20 - 10), y = 1.5 * (i / 20 - 5);
    const double sine = 0.5, cosine = std::sqrt(0.75);
    // Adding 128 brings the signed input back to byte brightness, and 110 is that of the way
    // point, 50 + 60. For i = 10, x is 0 and y is -7.5, so the turned offset is about ( 3.75, -6.5
    // ) and the brightness about 107.3.
    ASSERT_NEAR(input[i] + 128, 110 + (cosine * x - sine * y) + (sine * x + cosine * y), 1) << i;
  }
}

TEST_F(Tracers, TakeTheNetworksCorrections) {
  vin_NetTracer tracer = tracerThatAnswers({-0.5f, 3, -4, -0.3f, 20, 7, 8, 0.9f});
  const auto look = [&](auto changeA) {
    vin_NetTracer changed = tracer;
    changeA(changed);
    vlf_WayPoint wayPoint;
    wayPoint.reset({10, 10});
    wayPoint.lScaleE = 1;
    wayPoint.rollE = 5;
    changed.evaluate(photoE, wayPoint);
    // Accepted points have status 0 and stage 1, rejected ones status -1 and stage 0.
    EXPECT_EQ(wayPoint.stageE, wayPoint.statusE + 1);
    return wayPoint;
  };
  tracer.actIndexE = 0;
  tracer.xIndexE = 1;
  tracer.yIndexE = 2;
  tracer.lScaleIndexE = 3;
  tracer.rollIndexE = 4;
  tracer.tiltIndexE = 5;
  tracer.panIndexE = 6;
  tracer.cosRollIndexE = 7;
  const vlf_WayPoint found = look([](auto&) {});
  EXPECT_EQ(found.statusE, 0);
  // vin_stageConfidence gives 1.5 for a margin of 0.5.
  EXPECT_EQ(found.confidenceE, 1.5f);
  // The answers 3 and -4 are added to the start at ( 10, 10 ).
  EXPECT_EQ(found.posE, ets_Float2DVec(13, 6));
  EXPECT_EQ(found.lScaleE, -0.3f);
  EXPECT_EQ(found.rollE, 20);
  EXPECT_EQ(found.tiltE, 7);
  EXPECT_EQ(found.panE, 8);
  const vlf_WayPoint corrected = look([](auto& tracerA) { tracerA.warpInputE = true; });
  // With a warped input the network sees the object already scaled and turned, so its answers are
  // added: 1 - 0.3 and 5 + 20. Without warping, as above, they replace the way point's values.
  EXPECT_EQ(corrected.lScaleE, 0.7f);
  EXPECT_EQ(corrected.rollE, 25);

  const struct {
    float vin_NetTracer::*limit;
    // Each pair encloses the fixed answer closely, except for the roll: the shift ( 3, -4 ) is 5
    // long, the scale is off by 0.3, and the cosine is 0.9. An activity equal to the threshold is
    // rejected, while a shift or roll equal to its limit is accepted.
    float accepting, rejecting;
  } limits[] = {{&vin_NetTracer::rejThrE, -0.6f, -0.5f},
                {&vin_NetTracer::transLimitE, 5, 4.9f},
                {&vin_NetTracer::lScaleLimitE, 0.31f, 0.29f},
                {&vin_NetTracer::rollLimitE, 20, 0},
                {&vin_NetTracer::cosRollLimitE, 0.8f, 0.91f}};
  for (const auto& [limit, accepting, rejecting] : limits) {
    EXPECT_EQ(look([&](auto& tracerA) { tracerA.*limit = accepting; }).statusE, 0) << accepting;
    EXPECT_EQ(look([&](auto& tracerA) { tracerA.*limit = rejecting; }).statusE, -1) << rejecting;
  }
  // There are eight answers, so 7 is the last valid index.
  EXPECT_THAT(ert_messageOf([&] { look([](auto& tracerA) { tracerA.panIndexE = 8; }); }), HasSubstr("none of index 8"));
}

TEST_F(Tracers, ShareNetworksInASequence) {
  ebs_ObjectSSet shared;
  shared.put("net", tanhLayer({2, 2}));
  vin_TracerSequence sequence;
  for (const float activity : {2.0f, -1.0f, 5.0f}) {
    vin_NetTracer tracer = tracerThatAnswers({activity});
    // Puts a name in place of the tracer's own network, so it cannot run until data with "net" is
    // attached.
    tracer.netE = ebs_StringObj("net");
    tracer.actIndexE = 0;
    tracer.rejThrE = 1;
    sequence.tracerArrE.append(tracer);
  }
  const auto activityOf = [&](const vlf_Tracer& tracerA) {
    vlf_WayPoint wayPoint;
    EXPECT_EQ(tracerA.evaluate(photoE, wayPoint), -1);
    // The first tracer accepts with 2 against the threshold of 1 and raises the stage; the second
    // brings the sum down to 1, which does not exceed the threshold.
    EXPECT_EQ(wayPoint.stageE, 1);
    return wayPoint.activityE;
  };
  const auto refusal = [&] { return ert_messageOf([&] { activityOf(sequence); }); };
  EXPECT_THAT(refusal(), HasSubstr("missing network"));
  sequence.attachSharedData(shared);
  EXPECT_EQ(activityOf(sequence), 1);  // the third does not look any more
  // The sample size comes from the network, here the shared one of 2 x 2.
  EXPECT_EQ(sequence.tracerArrE[0].sampleSize().widthE, 2);
  sequence.detachSharedData(shared);
  EXPECT_THAT(refusal(), HasSubstr("missing network"));

  // Each sequence gives its tracers its own data.
  sequence.sharedDataE = shared;
  // Setting the field attached nothing to the sequence itself; copying and reading are what attach
  // it, and both are tried here.
  const ebs_ObjectPtr clone = sequence.clone();
  const ebs_ObjectPtr read = ebs_objectFrom(ebs_streamOf(sequence, esm_IO_BINARY));
  EXPECT_EQ(activityOf(dynamic_cast<const vlf_Tracer&>(*clone)), 1);
  EXPECT_EQ(activityOf(dynamic_cast<const vlf_Tracer&>(*read)), 1);
}

// Detectors run a network at thousands of places. This one only clears large images, which counts as much work.
TEST_F(Tracers, EndSearchesThatWouldTakeHours) {
  vin_BundledConvLayer first, next;
  // 2500 channels for each of 20 columns give the 50,000 columns of the result below.
  first.shapeE.rBundleE = 2500;
  first.shapeE.fAreaE = {20, 20};
  first.shapeE.rAreaE = next.shapeE.fAreaE = next.shapeE.rAreaE = {50'000, 20};
  for (int32 i = 0; i < first.shapeE.rBundleE; ++i) first.weightImageArrE.append();
  // Layers are added until a run costs at least 3.8e9, which vin_countWork turns into about
  // 760,000 steps of the search limit.
  vin_NetStack net = netOf(first);
  while (net.work() < 3.8e9) net.layerArrE.append(next);

  vin_NetTracer tracer;
  tracer.netE = net;
  tracer.specsRefE = vlf_Specs();
  tracer.specsRefE->refDistanceE.set(0, 1, 10);
  vlf_TiledDetector tiled;
  tiled.scanTracerE = tracer;
  tiled.tileSizeE = {8, 8};

  vin_Feature feature;
  // The patch has the size of the network's input, 20 x 20.
  feature.patchWidthE = feature.patchHeightE = 20;
  feature.netE = net;
  feature.specsE.rollDevE = 15;
  feature.specsE.transDevE = 1;
  std::ostringstream text;
  text << std::ifstream(FACE_TEST_DATA "/cascades/face_detector.txt").rdbuf();
  // The slow feature's text takes the place of the reference to the face feature. This has to come
  // before the second replacement, which would change the "./" in that reference so that it no
  // longer matched.
  const ebs_ObjectPtr cascades =
      ebs_objectFrom(ebs_String(text.str())
                         .replace("\"./face.txt\"", ebs_streamOf(feature, esm_IO_TEXT).c_str())
                         .replace("./", FACE_TEST_DATA "/cascades/")
                         .string());
  for (vde_Detector* const detector : {(vde_Detector*)&tiled, dynamic_cast<vde_Detector*>(cascades.ptr())}) {
    vde_DetInfoArr infos;
    detector->setRange(10, 1000);
    // Even a region of 30 x 30 pixels needs too many runs, and both detectors have to end the
    // search with the same message.
    EXPECT_THAT(ert_messageOf([&] { detector->process(photoE, ets_IntRect(0, 0, 30, 30), infos); }),
                HasSubstr("look at each pixel too often"));
  }
}

}  // namespace
