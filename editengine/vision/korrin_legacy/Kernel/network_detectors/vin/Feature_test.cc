#include "network_detectors/vin/Feature.h"

#include "foundation/ebs/ObjectTest.h"
#include "network_detectors/vin/Library.h"
#include "network_detectors/vin/TestDigits.h"
#include "patch_detectors/vlf/ChannelArr.h"
#include "patch_detectors/vlf/test_model/Photos.h"

using testing::HasSubstr;

namespace {

struct NetworkFeatures : testing::Test {
  NetworkFeatures() {
    vin_initLib();
    featureE.patchWidthE = featureE.patchHeightE = 8;
    featureE.netE = vin_testNetwork();
    featureE.normalizeVarianceE = true;
    photoE = eim_ByteImage(vlf_testPhoto("astronaut"));
    photoE.size(photoE.width(), 100);
  }

  vlf_Patch window(int32 xA, int32 yA) const {
    vlf_Patch patch(8, 8, photoE.width(), photoE.height(), photoE.width() + 1);
    patch.pixelPtrE = photoE.row(yA) + xA;
    return patch;
  }

  // The same feature with an 8-bit network, as a stream with the float one gives it.
  vin_Int8Feature int8Feature() const {
    vin_Int8Feature feature;
    feature.copy(*ebs_objectFrom(ebs_changed(ebs_streamOf(featureE, esm_IO_TEXT), "vin_Feature", "vin_Int8Feature")));
    return feature;
  }

  vin_Feature featureE;
  eim_ByteImage photoE;
};

TEST_F(NetworkFeatures, NormaliseTheirWindows) {
  featureE.groundVarianceE = 0.5f;
  featureE.minVarianceE = 3;
  const vin_Int8Feature int8 = int8Feature();
  // Some are as flat as skies and walls.
  for (int32 x = 0; x < photoE.width(); ++x) {
    for (int32 y = 0; y < 8; ++y) photoE.row(y)[x] = 200 + x * y % (x / 8 % 4 + 1);
  }
  vin_Image input;
  vin_Int8Image int8Input;
  for (int32 i = 0; i < 64 * 12; ++i) {
    const vlf_Patch patch = window(i % 64 * 8, i / 64 * 8);
    const auto pixel = [&](int32 indexA) { return patch.pixelPtrE[indexA / 8 * photoE.width() + indexA % 8]; };
    double mean = 0, variance = 0;
    for (int32 k = 0; k < 64; ++k) mean += pixel(k) / 64.0;
    for (int32 k = 0; k < 64; ++k) variance += std::pow(pixel(k) - mean, 2) / 64;
    const double deviation = std::sqrt(std::max(variance + 0.5, 3.0));

    featureE.createInput(patch, input);
    int8.createInput(patch, int8Input);
    const double unit = vin_power(int8Input.expE);
    for (int32 k = 0; k < 64; ++k) {
      const double expected = (pixel(k) - mean) / deviation;
      ASSERT_NEAR(input[k], expected, 0.01) << i;
      ASSERT_NEAR(int8Input[k] * unit, expected, 0.51 * unit) << i;
    }
  }

  photoE.fill(7);
  vin_Int8Feature flat;
  flat.normalizeVarianceE = true;
  flat.createInput(window(0, 0), int8Input);
  EXPECT_THAT(int8Input, testing::Each(0));
}

TEST_F(NetworkFeatures, AreStagesOfACascade) {
  featureE.normalizeVarianceE = false;
  const vin_Int8Feature int8 = int8Feature();
  ebs_testStreams(featureE);
  ebs_testStreams(int8);
  const vlf_Patch patch = window(200, 50);
  const float activity = featureE.activity(patch);
  EXPECT_NEAR(int8.activity(patch), activity, 0.1);

  featureE.factorE = 1 / activity;
  vlf_Opinion opinion;
  EXPECT_EQ(featureE.evaluate(patch, opinion), vlf_Opinion::PASSED);
  featureE.rejThrE = 2;
  EXPECT_EQ(featureE.evaluate(patch, opinion), vlf_Opinion::REJECTED);
  EXPECT_FLOAT_EQ(opinion.activityE, 2);
  EXPECT_EQ(opinion.stageE, 2u);
  EXPECT_FLOAT_EQ(opinion.confidenceE, 1);
  featureE.classicConfidenceE = false;
  featureE.rejThrE = 4;
  featureE.evaluate(patch, opinion);
  EXPECT_FLOAT_EQ(opinion.confidenceE, 1.5f);

  featureE.free();
  vlf_Opinion before = opinion;
  before.statusE = vlf_Opinion::PASSED;
  EXPECT_EQ(featureE.evaluate(patch, opinion), vlf_Opinion::PASSED);
  EXPECT_TRUE(opinion.hasSameFields(before));
}

TEST_F(NetworkFeatures, AreChannelsOfADetector) {
  featureE.specsE.rollDevE = 15;
  const ebs_ObjectPtr object = ebs_objectFrom("vlf_ChannelArr 1.00 feature list = ebs_ObjectList " +
                                              ebs_streamOf(featureE, esm_IO_TEXT) + " end_of_list");
  const auto& channels = dynamic_cast<const vlf_ChannelArr&>(*object);
  channels.init(-45, 90, 8, 8);
  channels.relaxStages(3);
  ASSERT_EQ(channels.size(), 1);
  EXPECT_NEAR(channels.channel(0).activity(window(200, 50)), featureE.activity(window(200, 50)), 1e-4);
  EXPECT_THAT(ert_messageOf([&] { channels.init(45, 90, 8, 8); }), HasSubstr("vin_Feature::roll"));
}

TEST_F(NetworkFeatures, RefuseNetworksThatDoNotFit) {
  const auto refusal = [&](auto changeA) {
    vin_Feature feature = featureE;
    changeA(feature);
    return ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(feature, esm_IO_BINARY)); });
  };
  EXPECT_THAT(refusal([](auto& feature) { feature.patchWidthE = 9; }),
              HasSubstr("network front area (8x8) differs from patch size (9x8)."));
  EXPECT_THAT(refusal([](auto& feature) { feature.netE = vlf_Opinion(); }),
              HasSubstr("incorrect network (vlf_Opinion); vin_Net expected."));
  EXPECT_THAT(refusal([&](auto& feature) { feature.netE = vin_testNetwork().convertToInt8(); }),
              HasSubstr("incorrect network (vin_Int8NetStack)"));
  EXPECT_THAT(ert_messageOf([&] { vin_Feature().checkIntegrity(); }), HasSubstr("network is missing"));
  EXPECT_THAT(ert_messageOf([&] { featureE.activity(vlf_Patch(9, 8, 9, 8, 10)); }), HasSubstr("patch size mismatch"));
}

}  // namespace
