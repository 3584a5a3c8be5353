#include <functional>
#include <numeric>

#include "foundation/ebs/ObjectTest.h"
#include "network_detectors/vin/Int8Layers.h"
#include "network_detectors/vin/Library.h"
#include "network_detectors/vin/TestDigits.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

struct Networks : testing::Test {
  Networks() { vin_initLib(); }

  int32 random(int32 countA) { return (seedE = ebs_randomInt(seedE)) / 16 % countA; }

  // Whole numbers, as both families hold them exactly.
  vin_Image randomImage(int32 wA, int32 hA) {
    vin_Image image(vin_ImageSize(wA, hA));
    for (float& pixel : image) pixel = static_cast<float>(random(255) - 127);
    return image;
  }

  template <class Layer>
  void fillWeights(Layer& layerA) {
    layerA.weightImageArrE.size(static_cast<int32>(layerA.shapeE.weightImages()));
    for (vin_Image& weights : layerA.weightImageArrE) {
      weights = randomImage(static_cast<int32>(layerA.shapeE.patchSize()), 1);
      weights[0] = 127;  // conversion then keeps all
      weights *= 1.0f / 64;
    }
    layerA.checkIntegrity();
  }

  vin_BundledConvLayer convolution() {
    vin_BundledConvLayer layer;
    vin_ConvShape& shape = layer.shapeE;
    shape.fBundleE = 3;
    shape.rBundleE = 9;
    shape.kernelSizeE = {3, 2};
    shape.kernelSpacingE = {2, 3};
    shape.fAreaE = {33, 8};
    shape.stepE = {3, 2};
    shape.rSizeE = {3, 3};
    shape.rAreaE = {27, 3};
    fillWeights(layer);
    return layer;
  }

  vin_BundledConvPoolFwdLayer pooledConvolution() {
    vin_BundledConvPoolFwdLayer layer;
    vin_ConvPoolShape& shape = layer.shapeE;
    shape.fBundleE = 2;
    shape.rBundleE = 3;
    shape.kernelSizeE = {2, 2};
    shape.fAreaE = {14, 9};
    shape.convStepE = {2, 3};
    shape.poolSizeE = {3, 2};
    shape.poolStepsE = {2, 2};
    shape.rAreaE = {6, 2};
    fillWeights(layer);
    return layer;
  }

  vin_BundledMaxPoolLayer maxPool() {
    vin_BundledMaxPoolLayer layer;
    layer.shapeE = {
        .fBundleE = 4, .fAreaE = {28, 5}, .poolAreaE = {3, 2}, .stepE = {2, 1}, .rAreaE = {12, 4}, .stepsE = {3, 4}};
    layer.checkIntegrity();
    return layer;
  }

  vin_FullLayer full() {
    vin_FullLayer layer;
    layer.shapeE = {.fAreaE = {7, 5}, .rAreaE = {5, 2}};
    fillWeights(layer);
    return layer;
  }

  uint32 seedE = 1;
};

template <class Layer>
Layer pointLayer() {
  Layer layer;
  layer.rAreaE = {30, 9};
  return layer;
}

TEST_F(Networks, NameDigitsAsTheirTrainerDoes) {
  const vin_NetStack network = vin_testNetwork();
  const ebs_ObjectRef int8Ref = network.convertToInt8();
  const auto& int8Network = int8Ref.object<vin_Int8NetStack>();
  ebs_ObjectStack stack;
  int32 same = 0;
  const std::vector<vin_TestDigit> digits = vin_testDigits();
  ASSERT_GE(digits.size(), 300u);
  for (const vin_TestDigit& digit : digits) {
    vin_Image result(network.rArea());
    network.fwdMap(digit.image, result);
    ASSERT_THAT(result, Pointwise(FloatNear(1e-4f), digit.expected));

    vin_Int8Image image, int8Result;
    image.import(digit.image);
    int8Result.init(10, 1, 0, 0);
    int8Network.fwdMap(image, int8Result, stack);
    ets_FloatVec answers;
    int8Result.toFloat(answers);
    same += answers.maxIndex() == digit.expected.maxIndex();
  }
  EXPECT_GE(same, 0.97 * digits.size());
  EXPECT_EQ(stack.size(), 0);

  ebs_testStreams(network);
  ebs_testStreams(int8Network);
}

TEST_F(Networks, ImagesGiveTheirParts) {
  vin_Image image({10, 3}), part;
  std::iota(image.begin(), image.end(), 0.0f);
  image.getSubImage({1, 1}, {3, 2}, part);
  EXPECT_THAT(part, ElementsAre(11, 12, 13, 21, 22, 23));
  // Three bundles of 2, every second one, from every second row.
  image.getSubImage({0, 0}, {2, 2}, {3, 2}, 2, part);
  EXPECT_THAT(part, ElementsAre(0, 1, 4, 5, 8, 9, 20, 21, 24, 25, 28, 29));
  EXPECT_THAT(ert_messageOf([&] {
                image.getSubImage({1, 0}, {2, 2}, {3, 2}, 2, part);
              }),
              HasSubstr("offset (1,0) and area (10,3) does not fit into image (10,3)"));
}

// The images' own operations spell out what the layers do.
TEST_F(Networks, LayersWithWindowsFollowTheirDefinitions) {
  const vin_Image image = randomImage(40, 12);
  const vin_Offset fOff(5, 2), rOff(1, 1);
  vin_Image result(vin_ImageSize(40, 12)), patch;

  const auto conv = convolution();
  conv.fwdMap(fOff, rOff, image, result);
  for (int32 i = 0; i < 27 * 3; ++i) {
    const int32 x = i % 27, y = i / 27;
    image.getSubImage(fOff + vin_Offset(x / 9 * 3 * 3, y * 2), {2, 3}, {3, 2}, 3, patch);
    ASSERT_EQ(result.row(1 + y)[1 + x], patch.dotProduct(conv.weightImageArrE[x % 9])) << x << ", " << y;
  }

  const auto pooled = pooledConvolution();
  pooled.fwdMap(fOff, rOff, image, result);
  for (int32 i = 0; i < 6 * 2; ++i) {
    const int32 x = i % 6, y = i / 6;
    float largest = -1e9f;
    for (int32 window = 0; window < 6; ++window) {
      image.getSubImage(fOff + vin_Offset(x / 3 * 6 + window % 3 * 2, y * 6 + window / 3), {4, 2}, patch);
      largest = std::max(largest, patch.dotProduct(pooled.weightImageArrE[x % 3]));
    }
    ASSERT_EQ(result.row(1 + y)[1 + x], largest) << x << ", " << y;
  }

  maxPool().fwdMap(fOff, rOff, image, result);
  for (int32 i = 0; i < 12 * 4; ++i) {
    const int32 x = i % 12, y = i / 12;
    ASSERT_EQ(result.row(1 + y)[1 + x], image.max(fOff + vin_Offset(x / 4 * 8 + x % 4, y), {4, 1}, {3, 2}));
  }

  const auto all = full();
  all.fwdMap(fOff, rOff, image, result);
  for (int32 i = 0; i < 5 * 2; ++i) {
    vin_Image weights(vin_ImageSize(7, 5));
    std::copy_n(all.weightImageArrE[i].data(), 35, weights.data());
    ASSERT_EQ(result.row(1 + i / 5)[1 + i % 5], image.dotProduct(fOff, weights)) << i;
  }
}

TEST_F(Networks, FullLayersMayNameTheirInputAsOneRow) {
  const vin_Image image = randomImage(7, 5);
  vin_RlinActLayer first;
  first.rAreaE = {7, 5};
  vin_FullLayer second = full();
  second.rExpE = 7;
  const auto resultOf = [&](const vin_ImageSize& areaA) {
    second.shapeE.fAreaE = areaA;
    vin_NetStack stack;
    stack.layerArrE.append(first);
    stack.layerArrE.append(second);
    stack.checkIntegrity();
    vin_Image result({5, 2});
    stack.fwdMap(image, result);

    vin_Int8Image int8Image, int8Result;
    int8Image.import(image, 0);
    int8Result.init(5, 2, 0, 0);
    ebs_ObjectStack scratch;
    stack.convertToInt8().object<vin_Int8Net>().fwdMap(int8Image, int8Result, scratch);
    return std::pair(std::vector(result.begin(), result.end()), std::vector(int8Result.begin(), int8Result.end()));
  };
  EXPECT_EQ(resultOf({35, 1}), resultOf({7, 5}));
  first.rAreaE.h = 4;
  EXPECT_THAT(ert_messageOf([&] { resultOf({35, 1}); }), HasSubstr("layer 1 reads more"));
}

TEST_F(Networks, EightBitLayersComputeAsTheFloatOnes) {
  auto biased = pointLayer<vin_BiasedTanhLayer>();
  biased.biasE = randomImage(30, 9);
  biased.biasE[0] = 127;
  biased.biasE *= 1.0f / 64;
  vin_BundledNormLayer norm;
  norm.shapeE = {.rAreaE = {30, 9}, .fBundleE = 5, .xBundlesE = 6};

  const auto conv = convolution();
  const auto pooled = pooledConvolution();
  const auto pool = maxPool();
  const auto all = full();
  const auto clin = pointLayer<vin_ClinActLayer>();
  const auto rlin = pointLayer<vin_RlinActLayer>();
  const auto tanh = pointLayer<vin_TanhLayer>();
  for (const vin_Net* layer : {(const vin_Net*)&conv, (const vin_Net*)&pooled, (const vin_Net*)&pool,
                               (const vin_Net*)&all, (const vin_Net*)&clin, (const vin_Net*)&rlin,
                               (const vin_Net*)&tanh, (const vin_Net*)&biased, (const vin_Net*)&norm}) {
    // Flat patches have inputs with exponents above 0.
    for (const int32 exp : {-12, -7, -6, 0, 2, 9}) {
      SCOPED_TRACE(std::string(layer->classId().name()) + " with exponent " + std::to_string(exp));
      vin_Image image = randomImage(40, 12);
      vin_Int8Image int8Image, int8Result;
      int8Image.import(image, 0);
      int8Image.expE = exp;
      image *= static_cast<float>(vin_power(exp));

      const vin_Offset fOff(5, 2), rOff(1, 1);
      vin_Image result(vin_ImageSize(40, 12), 99);
      int8Result.init(40, 12, 99, 0);
      ebs_ObjectStack stack;
      layer->fwdMap(fOff, rOff, image, result);
      const ebs_ObjectRef int8Layer = layer->convertToInt8();
      int8Layer.object<vin_Int8Net>().fwdMap(fOff, rOff, int8Image, int8Result, stack);

      const bool isRounded = layer == &norm;  // twice
      const double unit = vin_power(int8Result.expE);
      for (int32 i = 0; i < result.size(); ++i) {
        const bool isInside = vin_ImageSize(40, 12).fits({i % 40, i / 40}, {1, 1}) && i % 40 >= 1 && i / 40 >= 1 &&
                              i % 40 - 1 < layer->rArea().w && i / 40 - 1 < layer->rArea().h;
        const double exact = isInside ? result[i] / unit : 99;
        ASSERT_NEAR(int8Result[i], std::clamp(std::floor(exact + 0.5), -128.0, 127.0), isRounded) << i;
      }
    }
  }
}

TEST_F(Networks, EightBitLayersFollowTheirWeights) {
  const vin_ImageSize size(40, 12);
  vin_Int8Image image;
  image.import(randomImage(size.w, size.h));
  ebs_ObjectStack stack;
  const auto resultOf = [&](const vin_Int8Net& layerA) {
    vin_Int8Image result;
    result.init(size.w, size.h, 0, 0);
    layerA.fwdMap(image, result, stack);
    return std::vector<int8>(result.begin(), result.end());
  };
  const ebs_ObjectRef first = full().convertToInt8(), second = full().convertToInt8();
  auto layer = first.object<vin_FullInt8Layer>();
  EXPECT_NE(resultOf(layer), resultOf(second.object<vin_Int8Net>()));
  layer.weightImageArrE = second.object<vin_FullInt8Layer>().weightImageArrE;
  layer.checkIntegrity();
  EXPECT_EQ(resultOf(layer), resultOf(second.object<vin_Int8Net>()));
}

TEST_F(Networks, ImagesConvertToEightBits) {
  const auto exponentAndCode = [](float pixelA) {
    vin_Int8Image image;
    image.import(vin_Image({2, 1}, pixelA));
    return std::pair<int32, int32>(image.expE, image[0]);
  };
  EXPECT_EQ(exponentAndCode(1), std::pair(-6, 64));
  EXPECT_EQ(exponentAndCode(127), std::pair(0, 127));
  EXPECT_EQ(exponentAndCode(-128), std::pair(1, -64));
  EXPECT_EQ(exponentAndCode(0.75f), std::pair(-7, 96));
  EXPECT_EQ(exponentAndCode(0), std::pair(0, 0));
  EXPECT_EQ(exponentAndCode(INFINITY), std::pair(0, 127));

  vin_Int8Image image;
  vin_Image pixels({4, 1});
  std::copy_n(std::begin({1.0f, -1.0f, 0.00390625f, 0.01171875f}), 4, pixels.begin());
  image.import(pixels, -7);
  EXPECT_THAT(image, ElementsAre(127, -128, 0, 2));  // halves to the even code

  auto layer = full();
  layer.weightImageArrE[3][2] = NAN;
  EXPECT_THAT(ert_messageOf([&] { layer.convertToInt8(); }), HasSubstr("not finite"));
  vin_NetStack stack;
  stack.layerArrE.append(vin_BiasedFermiLayer());
  EXPECT_THAT(ert_messageOf([&] { stack.convertToInt8(); }), HasSubstr("not available in vin_BiasedFermiLayer"));
}

TEST_F(Networks, RefuseWhatLeadsOutside) {
  const vin_Image image = randomImage(40, 12);
  vin_Image result({40, 12}), small({26, 3});
  const auto conv = convolution();
  EXPECT_THAT(ert_messageOf([&] {
                conv.fwdMap({8, 0}, {}, image, result);
              }),
              HasSubstr("offset (8,0) and area (33,8) does not fit into image (40,12)"));
  EXPECT_THAT(ert_messageOf([&] { conv.fwdMap(image, small); }),
              HasSubstr("offset (0,0) and area (27,3) does not fit into image (26,3)"));

  // Each change alone leads outside the areas or the weights.
  const std::function<void(vin_BundledConvLayer&)> changes[] = {
      [](auto& layer) { layer.shapeE.fAreaE.w = 32; },     [](auto& layer) { layer.shapeE.fAreaE.h = 7; },
      [](auto& layer) { layer.shapeE.rSizeE.w = 4; },      [](auto& layer) { layer.shapeE.rSizeE.h = 4; },
      [](auto& layer) { layer.shapeE.stepE.x = -1; },      [](auto& layer) { layer.shapeE.kernelSpacingE.y = 4; },
      [](auto& layer) { layer.shapeE.stepE.x = 1 << 30; }, [](auto& layer) { layer.shapeE.fBundleE = 2; },
      [](auto& layer) { layer.weightImageArrE.size(8); },  [](auto& layer) { layer.weightImageArrE[8].size(17, 1); }};
  for (const auto& change : changes) {
    vin_BundledConvLayer changed = conv;
    change(changed);
    EXPECT_THROW(ebs_objectFrom(ebs_streamOf(changed, esm_IO_BINARY)), ert_Error) << &change - changes;
  }

  vin_BundledMaxPoolLayer withoutWindow = maxPool(), withoutResults = maxPool(), wide = maxPool();
  withoutWindow.shapeE.poolAreaE.w = 0;
  EXPECT_THROW(withoutWindow.checkIntegrity(), ert_Error);
  wide.shapeE.rAreaE = {29, 4};
  EXPECT_THROW(wide.checkIntegrity(), ert_Error);
  withoutResults.shapeE.stepsE = {0, 1 << 20};
  withoutResults.fwdMap(image, result);  // does nothing

  vin_NetStack stack;
  EXPECT_THAT(ert_messageOf([&] { stack.fArea(); }), HasSubstr("vin_NetStack::fArea() const:\nnetwork is empty"));
  stack.fwdMap(image, result);  // does nothing
  stack.layerArrE.append(conv);
  stack.layerArrE.append(maxPool());
  EXPECT_THAT(ert_messageOf([&] { stack.checkIntegrity(); }), HasSubstr("layer 1 reads more"));
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom("vin_TanhLayer 1.00 { area = 3 }"); }), HasSubstr("'}' expected"));
}

// Counts how often pixels are compared.
struct Counted {
  bool operator>(const Counted& otherA) const {
    ++comparisons;
    return value > otherA.value;
  }

  int32 value = 0;
  static inline int32 comparisons = 0;
};

TEST_F(Networks, PoolsThatOverlapShareTheirWork) {
  const vin_MaxPoolShape shape = {.fBundleE = 1,
                                  .fAreaE = {40, 40},
                                  .poolAreaE = {20, 20},
                                  .stepE = {1, 1},
                                  .rAreaE = {21, 21},
                                  .stepsE = {21, 21}};
  Counted slope[40 * 40], result[21 * 21];
  for (int32 i = 0; i < 40 * 40; ++i) slope[i].value = i % 40 + i / 40;
  shape.run<Counted>({slope, 40}, {result, 21});
  for (int32 i = 0; i < 21 * 21; ++i) ASSERT_EQ(result[i].value, i % 21 + i / 21 + 2 * 19);
  EXPECT_EQ(Counted::comparisons * shape.kWorkPerComparison, shape.work());
}

TEST_F(Networks, RefuseToWorkForHours) {
  vin_BundledConvLayer overlapping;
  overlapping.shapeE.fBundleE = overlapping.shapeE.rBundleE = 1;
  overlapping.shapeE.kernelSizeE = {100, 100};
  overlapping.shapeE.fAreaE = {1000, 1000};
  overlapping.shapeE.rSizeE = overlapping.shapeE.rAreaE = {900, 900};
  fillWeights(overlapping);
  vin_RlinActLayer wide;
  wide.rAreaE = {4096, 4096};
  vin_NetStack nested;  // each stack needs memory of its own
  nested.layerArrE.append(wide);
  for (int32 i = 0; i < 3; ++i) {
    vin_NetStack outer;
    outer.layerArrE.append(nested);
    outer.layerArrE.append(wide);
    nested = outer;
  }
  for (const vin_Net* net : {(const vin_Net*)&overlapping, (const vin_Net*)&nested}) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(*net, esm_IO_BINARY)); }),
                HasSubstr("steps for one image"));
  }
}

}  // namespace
