#include "foundation/ebs/ObjectTest.h"
#include "images/eim/BackgrSuppr.h"
#include "images/eim/Camera.h"
#include "images/eim/HistEqualization.h"
#include "images/eim/Library.h"
#include "images/eim/Sep2DConvolution.h"
#include "images/eim/TestImages.h"

// What prepares images for feature extraction.

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;

class Preparation : public testing::Test {
 protected:
  Preparation() { eim_initLib(); }

  // A ramp of grays from left to right.
  static eim_ByteImage ramp(int32 widthA, int32 heightA) {
    eim_ByteImage image(widthA, heightA);
    for (int32 i = 0; i < image.size(); ++i) image[i] = i % widthA;
    return image;
  }
};

TEST_F(Preparation, EqualizesHistograms) {
  const eim_HistEqualization equalization;
  eim_ByteImage image(4, 4), result;
  image.fill(100);
  equalization.equalize(image, result);
  EXPECT_THAT(result, Each(255));
  std::fill(image.begin(), image.begin() + 8, 0);
  std::fill(image.begin() + 8, image.end(), 255);
  equalization.equalize(image, image);
  EXPECT_EQ(image[0], 127);
  EXPECT_EQ(image[15], 255);

  // In a part, without the image's last row and column.
  image = ramp(4, 4);
  equalization.equalize(image, ets_IntRect(1, 0, 9, 9), result);
  EXPECT_THAT(eim_ByteImage(result).row(3)[1], 127);
  EXPECT_THAT(result.row(3)[0], 0);
  const ets_FloatPolygon triangle{{-0.5f, -0.5f}, {3, -0.5f}, {-0.5f, 3}};  // 3, 2 and 1 pixels
  equalization.equalize(image, triangle, result);
  EXPECT_THAT(std::vector(result.begin(), result.begin() + 4), ElementsAre(3 * 255 / 6, 5 * 255 / 6, 255, 255));
  // Without pixels there is nothing to go by.
  for (const ets_IntRect& rect : {ets_IntRect(), ets_IntRect(-9, 0, -1, 4), ets_IntRect(7, 0, 9, 4)}) {
    equalization.equalize(image, rect, result);
    EXPECT_EQ(result, image);
  }
  equalization.equalize(image, ets_FloatPolygon{{0, 0}, {3, 3}}, result);
  EXPECT_EQ(result, image);
  EXPECT_EQ(ert_messageOf([&] { equalization.equalize(eim_FloatImage(), result); }),
            "ert_Error eim_HistEqualization::equalize( const eim_Image&, eim_Image& ): image type \"FloatImage\" not "
            "supported");
}

TEST_F(Preparation, FadesBorders) {
  eim_ToneDownBckSpp suppression;
  eim_ByteImage image = ramp(100, 80);
  suppression.suppress(image, 20, image);
  const uint8* const row = image.row(40);
  EXPECT_THAT((std::vector{row[0], row[5], row[10], row[15], row[19], row[20]}), ElementsAre(48, 47, 45, 38, 25, 20));
  EXPECT_EQ(image.row(3)[50], image.row(76)[50]);

  const eim_ByteImage plain = ramp(100, 80);
  suppression.suppress(plain, 0, image);
  EXPECT_EQ(image, plain);
  suppression.toneDecFactor(1);
  suppression.suppress(plain, 20, image);
  EXPECT_EQ(image, plain);
  for (const double factor : {-0.1, 1.1, std::nan("")}) EXPECT_THROW(suppression.toneDecFactor(factor), ert_RangeError);
  // Too small for a ring inside.
  suppression.toneDecFactor(0.5);
  eim_FloatImage small(2, 2);
  small.fill(8);
  suppression.suppress(small, 5, small);
  EXPECT_THAT(small, Each(8));
}

TEST_F(Preparation, FadesAroundRectanglesAndPolygons) {
  eim_ToneDownBckSpp suppression;
  suppression.toneDecFactor(0.5);
  eim_FloatImage image(40, 40), result;
  for (const ets_IntRect& rect : {ets_IntRect(10, 10, 30, 30), ets_IntRect(-20, -20, 10, 60)}) {
    image.fill(0);
    for (int32 i = 0; i < 40; ++i) image.row(i)[i] = 64;  // a diagonal
    suppression.suppress(image, rect, 5, result);
    const int32 side = rect.vecMax.x - 5;
    const float gray = result.row(0)[39];
    // A pixel loses half its difference on the border of the core, and half of the rest at each step.
    for (int32 k = 0; k < 5; ++k) {
      EXPECT_NEAR(result.row(side + k)[side + k] - gray, (64 - gray) * std::pow(0.5, k + 1), 1e-4);
    }
    EXPECT_EQ(result.row(side - 1)[side - 1], 64);
  }

  const ets_IntPolygon polygon{{10, 10}, {30, 10}, {30, 30}, {10, 30}};
  const ets_IntPolygon reversed{{10, 30}, {30, 30}, {30, 10}, {10, 10}};
  image.fill(16);
  for (int32 y = 5; y < 35; ++y) std::fill(image.row(y) + 5, image.row(y) + 35, 48);
  for (const ets_IntPolygon* shape : {&polygon, &reversed}) {
    suppression.pixelAvgTypeE = eim_PixelAvgType::PixelAvgBackground;
    suppression.suppress(image, *shape, result);
    EXPECT_EQ(result.row(20)[20], 48);
    // 3.3 pixels outside it, the gray is 48.
    EXPECT_EQ(result.row(20)[31], 48);
    EXPECT_NEAR(result.row(20)[36], 48 - 32 * std::pow(0.5, 6), 1e-4);
    EXPECT_NEAR(result.row(36)[36], 48 - 32 * std::pow(0.5, std::hypot(6, 6)), 1e-4);
  }
  // The gray is the same either way around, also where it isn't even.
  eim_FloatImage slope(40, 40), other;
  for (int32 i = 0; i < slope.size(); ++i) slope[i] = i % 40;
  suppression.suppress(slope, ets_IntPolygon{{10, 10}, {30, 10}, {12, 30}}, result);
  suppression.suppress(slope, ets_IntPolygon{{12, 30}, {30, 10}, {10, 10}}, other);
  EXPECT_EQ(result, other);
  suppression.pixelAvgTypeE = eim_PixelAvgType::PixelAvgNodes;
  suppression.suppress(image, ets_IntPolygon{{-9, -9}, {-9, -5}, {-5, -5}}, result);
  EXPECT_LT(result.row(39)[39], 1e-6);  // no node inside: black
  EXPECT_THAT(ert_messageOf([&] {
                eim_IntImage ints(9, 9);
                suppression.suppress(ints, 2, ints);
              }),
              EndsWith("unsupported image type \"IntImage\""));
}

TEST_F(Preparation, Convolves) {
  eim_Sep2DConvolution convolution;
  convolution.xKernelE = {0.25f, 0.5f, 0.25f};
  convolution.yKernelE = {2};
  eim_FloatImage image(4, 1);
  std::copy_n(std::initializer_list<float>{4, 8, 4, 8}.begin(), 4, image.begin());
  convolution.transform(image, image);
  EXPECT_THAT(image, ElementsAre(8, 12, 12, 10));
  std::swap(convolution.xKernelE, convolution.yKernelE);
  eim_FloatImage column(1, 4);
  std::copy_n(std::initializer_list<float>{4, 8, 4, 8}.begin(), 4, column.begin());
  EXPECT_THAT(convolution.transform(column).object<eim_FloatImage>(), ElementsAre(8, 12, 12, 10));
  ebs_testStreams(convolution);

  convolution.xKernelE = {1, 1, 1, 1, 1};
  convolution.transform(image, image);
  EXPECT_THAT(image, Each(0));
  convolution.xKernelE = {1, 1};
  EXPECT_THAT(ert_messageOf([&] { convolution.transform(image, image); }), EndsWith("not an odd number"));
  EXPECT_THAT(ert_messageOf([&] { convolution.transform(eim_ByteImage(), image); }),
              EndsWith(":inImageA (eim_ByteImage) must be eim_FloatImage\n"));
}

TEST_F(Preparation, ProjectsWithACamera) {
  eim_Camera camera;
  EXPECT_NEAR(camera.projectionMatrixE[0][0], 320 / (2 * std::tan(0.2513274)), 1e-4);
  EXPECT_EQ(camera.projectionMatrixE[1][2], -120);
  EXPECT_THROW(camera.computeProjectionMatrix(1, 1, 0), ert_RangeError);
  eim_Camera other;
  other.baseWidthE = 0.080007;
  EXPECT_EQ(camera, other);
  other.baseWidthE = 0.0801;
  EXPECT_FALSE(camera == other);
}

}  // namespace
