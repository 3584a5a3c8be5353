#include "patch_detectors/vpf/PixelFeatures.h"

#include <cmath>
#include <numbers>

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vpf/Library.h"
#include "patch_detectors/vpf/Sequence.h"

class vpf_PixelFeatures : public testing::Test {
 protected:
  void SetUp() override { vpf_initLib(); }

  static float activity(const std::string& textA, const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) {
    const ebs_ObjectPtr object = ebs_objectFrom(textA);
    const auto& feature = dynamic_cast<const vpf_Feature&>(*object);
    const float activity = feature.activity(patchA, imageWidthA, avgA, invDevA);
    // The same patch as it is stored.
    vpf_Sample sample;
    sample.avgE = avgA;
    sample.invDevE = invDevA;
    EXPECT_THROW(feature.activity(sample), ert_Error);
    for (int32 y = 0; y < feature.patchHeight(); ++y) {
      for (int32 x = 0; x < feature.patchWidth(); ++x) sample.dataE.append(patchA[x + y * imageWidthA]);
    }
    EXPECT_EQ(feature.activity(sample), activity);
    return activity;
  }
};

TEST_F(vpf_PixelFeatures, ScoreAPatchOfALargerImage) {
  // The patch is 10 20, 30 40; normalised -1.5 -0.5, 0.5 1.5.
  const uint8 image[] = {255, 10, 20, 255, 255, 30, 40, 255};
  const struct {
    const char* text;
    float activity;
  } cases[] = {
      {"vpf_PixelFeature 1.00 thr arr = ebs_FloatArr ( 0, -1, 0, 2 ) wgt arr = ebs_FloatArr ( 1, 2, 4, 8 ) "
       "patch width = 2 patch height = 2",
       -1 + 2 + 4 - 8},
      {"vpf_NdpFeature 1.00 h size = 3 thr = -1 fac = 1 patch width = 2 patch height = 2 "
       "wgt arr = ebs_FloatArr ( 1, 0, 0, 2, 0, 0, 0, 0, 4, 0, 0, 8 )",
       1 + 2 + 4 + 8},
      {"vpf_LogisticFeature 1.00 data = ebs_ByteArr ( 1, 2, 3, 4 ) ffc = 0.5 sum = 5 thr = 0.5 "
       "patch width = 2 patch height = 2 post fac = 3",
       3 * std::tanh(1.0f)},
      // One template is like the second row, one the reverse of the first.
      {"vpf_GlpFeature 1.00 ptc arr = ebs_ByteArr ( 1, 2, 5, 3 ) idx arr = ebs_ShortArr ( 2, 0 ) "
       "fac arr = ebs_FloatArr ( 2, -1 ) thr arr = ebs_FloatArr ( 0, 0 ) "
       "act arr = ebs_FloatArr ( 0, 0, 5, 0, 7, 0 ) width = 2 height = 1 patch width = 2 patch height = 2 tbl size = 3",
       5 + 7},
  };
  for (const auto& [text, expected] : cases) {
    EXPECT_FLOAT_EQ(activity(text, image + 1, 4, 25, 0.1f), expected) << text;
  }
}

TEST_F(vpf_PixelFeatures, FourierFeatureHearsItsFrequency) {
  constexpr int32 width = 16, imageWidth = 40;
  // Only the wave with 4 periods from top to bottom counts.
  ebs_FloatArr factors(width * width / 2), thresholds(width * width / 2), answers(width * width);
  answers[2 * (width / 2 + (width / 2 - 4) * width) + 1] = 1;
  factors.fill(3);
  const std::string text = "vpf_FourierFeature 1.00 fac arr = " + ebs_streamOf(factors, esm_IO_TEXT) +
                           " thr arr = " + ebs_streamOf(thresholds, esm_IO_TEXT) +
                           " act arr = " + ebs_streamOf(answers, esm_IO_TEXT) +
                           " patch width = 16 patch height = 16 tbl size = 2";
  for (const auto& [periodsX, periodsY] : {std::pair(0, 4), {4, 0}, {0, 2}, {0, 6}}) {
    uint8 image[imageWidth * width];
    for (int32 y = 0; y < width; ++y) {
      for (int32 x = 0; x < imageWidth; ++x) {
        const double phase = 2 * std::numbers::pi * (periodsX * x + periodsY * y) / width;
        image[y * imageWidth + x] = static_cast<uint8>(128 + 100 * std::cos(phase));
      }
    }
    EXPECT_EQ(activity(text, image, imageWidth, 0, 0), periodsY == 4) << periodsX << " " << periodsY;
  }
}

TEST_F(vpf_PixelFeatures, SequenceDecidesEarly) {
  // Each adds 1 to what any patch gets.
  const std::string one =
      " ebs_ObjectRef to vpf_PixelFeature 1.00 thr arr = ebs_FloatArr ( -9 ) wgt arr = ebs_FloatArr ( 1 ) "
      "patch width = 1 patch height = 1 ";
  const auto e = [](double xA) { return static_cast<float>(std::exp(xA)); };
  const struct {
    const char* accept;
    const char* reject;
    float sum;
    float normalized;
  } cases[] = {
      {"", "", 3, 0.5f * (e(3) - 1) / (e(3) + 1)},
      {"5", "0", 3, 0.5f * (e(3) - 1) / (e(3) + 1)},
      {"5, 1.5", "", 2, 1.5f - e(-0.5)},
      {"5, 2", "0, 4", 2, -1.5f + e(-2)},
  };
  const uint8 pixel = 100;
  for (const auto& [accept, reject, sum, normalized] : cases) {
    const std::string text = "vpf_Sequence 1.00 feature arr = ebs_ObjectArr size = 3" + one + one + one +
                             "acc thr arr = ebs_FloatArr ( " + accept + " ) rej thr arr = ebs_FloatArr ( " + reject +
                             " ) patch width = 1 patch height = 1 normalized output = ";
    EXPECT_FLOAT_EQ(activity(text + "false", &pixel, 1, 0, 1), sum) << text;
    EXPECT_FLOAT_EQ(activity(text + "true", &pixel, 1, 0, 1), normalized) << text;
  }
}
