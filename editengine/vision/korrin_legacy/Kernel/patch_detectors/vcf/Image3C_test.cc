/*
 * Checks how vcf_Image3C::create places and resamples a region, with images whose result can be
 * worked out by hand. Slopes show a shift of position, noise shows the weights of reduced pixels,
 * and even colors show margins and fading.
 */
#include "patch_detectors/vcf/Image3C.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/TestImages.h"
#include "patch_detectors/vcf/Feature.h"

class vcf_Images : public testing::Test {
 protected:
  // The byte of a pixel.
  int32 at(int32 xA, int32 yA, int32 byteA) const { return imageE.data()[3 * (yA * imageE.width() + xA) + byteA]; }

  vcf_Image3C imageE;
};

TEST_F(vcf_Images, KeepSlopesInTheirPlaceAtEveryScale) {
  eim_SegmLCByteImage slopes;
  slopes.size(120, 100);
  for (int32 y = 0; y < 100; ++y) {
    for (int32 x = 0; x < 120; ++x) {
      slopes.yImage().row(y)[x] = x + y;
      // The largest values are 238 in both chrominances and 218 in luminance, so no slope wraps
      // around in its byte.
      slopes.uvImage().row(y)[x] = {uint8(2 * x), uint8(2 * y)};
    }
  }
  const ets_IntRect region(10, 20, 110, 90);
  for (const float scale : {0.4f, 1.0f, 1.5f, 2.75f}) {
    SCOPED_TRACE(scale);
    const ets_Float3DVec place = imageE.create(slopes, 0, {}, region, scale, vcf_YUV0, 0);
    EXPECT_EQ(place, ets_Float3DVec(10, 20, scale));
    EXPECT_EQ(imageE.width(), int32(100 / double(scale)));
    EXPECT_EQ(imageE.height(), int32(70 / double(scale)));
    // The outermost pixels are left out, as enlarging clamps them to the region: at 0.4 the first
    // centre lies at 9.7, but is taken from pixel 10.
    for (int32 v = 1; v < imageE.height() - 1; ++v) {
      for (int32 u = 1; u < imageE.width() - 1; ++u) {
        const float x = 10 + (u + 0.5f) * scale - 0.5f, y = 20 + (v + 0.5f) * scale - 0.5f;
        ASSERT_NEAR(at(u, v, 0), x + y, 0.7);
        ASSERT_NEAR(at(u, v, 1), 2 * x, 0.7);
        ASSERT_NEAR(at(u, v, 2), 2 * y, 0.7);
      }
    }
  }
}

TEST_F(vcf_Images, ReducedPixelsAreTheMeanOfWhatTheyCover) {
  const eim_SegmLCByteImage noise(eim_testNoise<eim_ByteImage>(60, 60));
  imageE.create(noise, 0, {}, noise.rect(), 2.5f, vcf_YUV0, 0);
  for (int32 v = 0; v < 24; ++v) {
    for (int32 u = 0; u < 24; ++u) {
      double sum = 0;
      // At 2.5 a reduced pixel covers 5 x 5 half pixels, and 60 / 2.5 gives the 24 of the loops.
      for (int32 i = 0; i < 25; ++i) {  // squares of half a pixel
        sum += noise.yImage().row((5 * v + i / 5) / 2)[(5 * u + i % 5) / 2];
      }
      ASSERT_NEAR(at(u, v, 0), sum / 25, 0.51);
      ASSERT_EQ(at(u, v, 1), 128);
    }
  }
}

TEST_F(vcf_Images, RegionsMayLeaveTheImage) {
  eim_SegmLCByteImage image;
  image.size(40, 30);
  image.yImage().fill(28);
  image.uvImage().fill({228, 128});
  for (const float softening : {0.0f, 0.5f}) {
    const ets_Float3DVec place = imageE.create(image, 0, {100, 200}, {90, 195, 142, 233}, 1, vcf_YUV0, softening);
    EXPECT_EQ(place, ets_Float3DVec(90, 195, 1));
    ASSERT_EQ(imageE.width(), 52);
    ASSERT_EQ(imageE.height(), 38);
    // Half the distance from 128 to the image's values 28 and 228. The second chrominance is 128
    // already and stays.
    const int32 faded = softening > 0 ? 50 : 0;
    EXPECT_EQ(at(10, 5, 0), 28);
    // One pixel beyond each side of the inner part, which covers 10 to 49 across and 5 to 34 down.
    const ets_Int2DVec beside[] = {{9, 20}, {50, 20}, {30, 4}, {30, 35}};
    for (const ets_Int2DVec& point : beside) {
      EXPECT_EQ(at(point.x, point.y, 0), 128 - faded);
      EXPECT_EQ(at(point.x, point.y, 1), 128 + faded);
      EXPECT_EQ(at(point.x, point.y, 2), 128);
    }
  }
  // This region lies wholly to the left of the image, so there is nothing to fade from.
  imageE.create(image, 0, {100, 200}, {50, 210, 90, 220}, 1, vcf_YUV0, 0.5f);
  EXPECT_EQ(imageE.width(), 40);
  EXPECT_THAT(imageE.data(), testing::Each(128));
  EXPECT_THAT(ert_messageOf([&] { imageE.create(image, 0, {}, image.rect(), 1, vcf_YRGB, 0); }),
              testing::HasSubstr("unhandled color format"));
}
