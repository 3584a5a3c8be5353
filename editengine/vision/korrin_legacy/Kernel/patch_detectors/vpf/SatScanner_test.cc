#include "patch_detectors/vpf/SatScanner.h"

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vpf/Library.h"

namespace {

// Tells the mean of the pixels.
class MeanFeature : public vpf_Feature {
 public:
  int32 patchWidth() const override { return 21; }
  int32 patchHeight() const override { return 21; }
  using vpf_Feature::activity;
  float activity(const int32* iPatchA, int32 iWidthA, float) const override {
    return vlf_rectSum(iPatchA, 21, 21, iWidthA) / 441.0f;
  }
  float activity(const uint8*, int32, float, float) const override { return 0; }
};

eim_ByteImage ramp() {
  eim_ByteImage image(300, 200);
  for (int32 y = 0; y < 200; ++y) {
    for (int32 x = 0; x < 300; ++x) image.row(y)[x] = (x + y) / 2;
  }
  return image;
}

}  // namespace

class vpf_SatScanners : public testing::Test {
 protected:
  void SetUp() override {
    vpf_initLib();
    scannerE.patchWidthE = scannerE.patchHeightE = 21;
    scannerE.borderWidthE = 3;
    scannerE.borderHeightE = 4;
  }

  vpf_SatScanner scannerE;
  const MeanFeature meanE;
};

TEST_F(vpf_SatScanners, ShowTheImageAtEveryScale) {
  const ets_IntRect region(20, 10, 300, 200);
  scannerE.assign(ramp(), region);
  int32 scales = 0;
  do {
    const float scale = scannerE.scale();
    EXPECT_NEAR(scale, std::pow(1.1, scales++), 1e-4);
    int32 positions = 0;
    scannerE.forPositions([&] {
      ++positions;
      const ets_Float3DVec uls = scannerE.uls();
      const float end = 22 * scale;  // of what the last pixels are made of
      if (uls.x < 0 || uls.y < 0 || uls.x + end > region.width() || uls.y + end > region.height()) return;
      // A reduced pixel shows the upper left of what it stands for.
      EXPECT_NEAR(scannerE.activity(meanE, 0), (30 + uls.x + uls.y + 20 * scale) / 2, 1.6);
      EXPECT_EQ(scannerE.position(uls.xy()), ets_Int2DVec(scannerE.window().xE, scannerE.window().yE));
    });
    EXPECT_EQ(positions, scannerE.positions());
  } while (scannerE.nextScale());
  EXPECT_EQ(scales, 19);  // up to 5.56: 190 / 22 pixels leave room for more, the limit of 6 does not
}

TEST_F(vpf_SatScanners, GoToPositionsInThePicture) {
  scannerE.assign(ramp(), {});
  const int32 right = scannerE.pictureWidth() - 21, bottom = scannerE.pictureHeight() - 21;
  EXPECT_TRUE(scannerE.goTo(right, bottom - 1));
  EXPECT_FALSE(scannerE.goTo(right + 1, 0));
  EXPECT_FALSE(scannerE.goTo(0, bottom));
  EXPECT_FALSE(scannerE.goTo(-1, 0));
  EXPECT_EQ(scannerE.window().xE, right);

  EXPECT_TRUE(scannerE.goTo(ets_Float3DVec(100, 50, 2.5f)));
  EXPECT_EQ(scannerE.uls(), ets_Float3DVec(100, 50, 2.5f));
  EXPECT_FALSE(scannerE.goTo(ets_Float3DVec(0, 0, 7)));
  EXPECT_THAT(ert_messageOf([&] { scannerE.goToScale(2); }), testing::HasSubstr("can only handle increasing scales"));

  scannerE.minScaleE = 100;  // nothing is left of the image
  scannerE.assign(ramp(), {});
  EXPECT_EQ(scannerE.positions(), 0);
  EXPECT_FALSE(scannerE.goTo(0, 0));
}

TEST_F(vpf_SatScanners, DoNotAskAboutFlatWindows) {
  eim_ByteImage flat(30, 30);
  flat.fill(251);
  scannerE.borderWidthE = scannerE.borderHeightE = 0;
  scannerE.assign(flat, {});
  EXPECT_EQ(scannerE.activity(meanE, 0), -1);
}

TEST_F(vpf_SatScanners, RefuseSettingsWithoutEnd) {
  const auto message = [&](auto vpf_SatScanner::*memberA, auto valueA) {
    vpf_SatScanner scanner = scannerE;
    scanner.*memberA = valueA;
    return ert_messageOf([&] { scanner.assign(ramp(), {}); });
  };
  EXPECT_THAT(message(&vpf_SatScanner::minScaleE, 0.5f), testing::HasSubstr("minScaleE == 0.500000 < 1.0"));
  EXPECT_THAT(message(&vpf_SatScanner::scaleStepE, 1.0f), testing::HasSubstr("scale step"));
  EXPECT_THAT(message(&vpf_SatScanner::patchWidthE, 0), testing::HasSubstr("patch width"));
  EXPECT_THAT(message(&vpf_SatScanner::borderHeightE, 32), testing::HasSubstr("borderHeightE >= 32"));
}
