#include "patch_detectors/vpf/ScanDetector.h"

#include "network_detectors/vbf/TestTarget.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vpf/Library.h"

namespace {

using testing::HasSubstr;

class vpf_ScanDetectors : public testing::Test {
 protected:
  void SetUp() override { vpf_initLib(); }

  // Finds the target, and then asks each pixel whether it is as bright as there; with the sign -1 whether it is not.
  std::string detector(int32 signA) const {
    constexpr int32 kSize = vbf_TestTarget::kSize, kMargin = vbf_TestTarget::kMargin;
    std::string thresholds, weights;
    for (int32 i = 0; i < kSize * kSize; ++i) {
      const uint8 pixel = targetE.patchE.row(kMargin + i / kSize)[kMargin + i % kSize];
      thresholds += "0, ";
      weights += std::to_string((pixel > 128 ? 1 : -1) * signA) + ", ";
    }
    ebs_String text = targetE.detector();
    text.replace("vbf_ScanDetector 1.04", "vpf_ScanDetector 1.00");
    text.replace(" feature = ebs_ObjectRef to vbf_Cascade", " bit feature = ebs_ObjectRef to vbf_Cascade");
    return text.string() + " patch feature = vpf_PixelFeature 1.00 thr arr = ebs_FloatArr ( " + thresholds +
           ") wgt arr = ebs_FloatArr ( " + weights + ") patch width = 24 patch height = 24";
  }

  const vbf_TestTarget targetE;
};

TEST_F(vpf_ScanDetectors, SeeWhatIsBrighterThanItsSurroundings) {
  const eim_ByteImage photo(vlf_testPhoto("astronaut"));
  vpf_Scanner scanner;
  scanner.patchWidthE = scanner.patchHeightE = 1;
  scanner.borderWidthE = 3;
  scanner.borderHeightE = 5;
  scanner.assign(photo);
  scanner.setBitParam({4, 1});
  // The last row and column only serve interpolation.
  const ets_IntRect inside(0, 0, photo.width() - 1, photo.height() - 1);
  const auto sum = [&](int32 xA, int32 yA, int32 radiusA) {
    const ets_IntRect box = ets_IntRect(xA - radiusA, yA - radiusA, xA + radiusA + 1, yA + radiusA + 1) & inside;
    int32 sum = 0;
    for (int32 y = box.vecMin.y; y < box.vecMax.y; ++y) {
      for (int32 x = box.vecMin.x; x < box.vecMax.x; ++x) sum += photo.row(y)[x];
    }
    return sum;
  };
  int32 pixels = 0, wrong = 0;
  scanner.scan(scanner.positions(), 1, [&](const ets_Int2DVec& position, const uint32* patch) {
    const int32 x = position.x - 3, y = position.y - 5;
    const bool isInside = inside.inside(x, y);
    const bool isBright = isInside && sum(x, y, 1) / 9.0 > sum(x, y, 4) / 81.0;
    pixels += isInside;
    wrong += (patch[0] & 1) != isBright;
  });
  EXPECT_EQ(pixels, inside.area());
  EXPECT_EQ(wrong, 0);
}

TEST_F(vpf_ScanDetectors, AskTheGrayPixelsLast) {
  eim_ByteImage image(eim_testPicture(160, 130));
  targetE.paste(image, {{1, 0, 0, 1}, {0, 30}});
  const ebs_ObjectPtr bits = ebs_objectFrom(targetE.detector());
  vde_DetInfoArr expected, infos;
  ASSERT_EQ(dynamic_cast<const vde_Detector&>(*bits).process(image, {}, expected), 1);
  ASSERT_GT(expected[0].actE, 0);

  ebs_ObjectPtr object = ebs_objectFrom(detector(1));
  ASSERT_EQ(dynamic_cast<const vde_Detector&>(*object).process(image, {}, infos), 1);
  EXPECT_EQ(infos[0].ulsE, expected[0].ulsE);
  EXPECT_NEAR(infos[0].actE, (1 + expected[0].actE) / 2, 1e-3);
  object = ebs_objectFrom(detector(-1));
  auto& refusing = dynamic_cast<vpf_ScanDetector&>(*object);
  ASSERT_EQ(refusing.process(image, {}, infos), 1);
  EXPECT_LT(infos[0].actE, 0);

  // A second look asks the bits alone.
  ASSERT_EQ(refusing.verify(image, expected, infos), 1);
  EXPECT_GT(infos[0].actE, 0);
  ASSERT_EQ(refusing.verify(image, {}, infos), 1);
  EXPECT_EQ(infos[0].actE, -1);

  refusing = static_cast<const ebs_Object&>(*bits);
  ASSERT_EQ(refusing.process(image, {}, infos), 1);
  EXPECT_TRUE(infos[0].hasSameFields(expected[0]));
}

TEST_F(vpf_ScanDetectors, SpeakOfThemselves) {
  ebs_String text = detector(1);
  text.replace("patch width = -1", "patch width = 20");
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(text.string()); }),
              HasSubstr("void vpf_ScanDetector::init() const:\npatch width inconsistent"));
  const ebs_ObjectPtr object = ebs_objectFrom(detector(1));
  vde_DetInfoArr infos;
  EXPECT_THAT(
      ert_messageOf([&] { dynamic_cast<const vde_Detector&>(*object).process(eim_ByteImage(9, 9), {}, infos); }),
      HasSubstr("void vpf_Scanner::createBitImage() const:\n scaled image is too small"));
}

}  // namespace
