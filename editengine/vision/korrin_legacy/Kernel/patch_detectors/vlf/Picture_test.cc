#include "patch_detectors/vlf/Picture.h"

#include <gtest/gtest.h>

#include "images/eim/TestImages.h"

TEST(vlf_Picture, ShowsWindowsWhileItsBandMovesDown) {
  constexpr int32 kWidth = 30, kHeight = 10;
  vlf_Picture picture;
  picture.pixelsE = eim_testNoise<eim_ByteImage>(40, 60);
  for (const int32 rows : {13, 60}) {
    picture.prepare({kWidth, kHeight}, rows);
    for (int32 y = 0; y + kHeight <= 60; y += 3) {
      picture.show(y, kHeight);
      for (const int32 x : {0, 7, 10}) {
        double sum = 0, squareSum = 0;
        for (int32 i = 0; i < kWidth * kHeight; ++i) {
          const double pixel = picture.pixelsE.row(y + i / kWidth)[x + i % kWidth];
          sum += pixel;
          squareSum += pixel * pixel;
        }
        const vlf_Patch& window = picture.window(x, y);
        EXPECT_EQ(window.pixelPtrE, picture.pixelsE.row(y) + x);
        EXPECT_EQ(vlf_rectSum(window.sumPtrE, kWidth, kHeight, window.intWidthE), sum);
        EXPECT_EQ(vlf_rectSum(window.squareSumPtrE, kWidth, kHeight, window.intWidthE), squareSum);
      }
    }
  }
}
