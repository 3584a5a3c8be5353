#include "patch_detectors/vlf/Pyramid.h"

#include "foundation/ert/ErrorTest.h"

TEST(vlf_Pyramid, KeepsASlopeAtEveryScale) {
  eim_ByteImage image(120, 90);
  for (int32 y = 0; y < 90; ++y) {
    for (int32 x = 0; x < 120; ++x) image.row(y)[x] = x + y;
  }
  vlf_Pyramid pyramid(image, image.rect());
  pyramid.enlargeFor(0.3f);
  eim_ByteImage reduced;
  for (const float scale : {0.3f, 0.7f, 1.0f, 1.5f, 2.3f, 5.1f, 9.0f}) {
    pyramid.reduce(scale, reduced);
    EXPECT_NEAR(reduced.width(), 120 / scale, 2);
    EXPECT_NEAR(reduced.height(), 90 / scale, 2);
    // Halving moves pixels to the middle of those that they stand for.
    const int32 halved = scale < 2 ? 1 : 1 << int32(std::log2(scale));
    for (int32 y = 0; y < reduced.height() - 2; ++y) {
      for (int32 x = 0; x < reduced.width() - 2; ++x) {
        ASSERT_NEAR(reduced.row(y)[x], (x + y) * scale + halved - 1, 1.6) << scale;
      }
    }
  }
  const auto enlarge = [&] { vlf_Pyramid(image, image.rect()).reduce(0.05f, reduced); };
  EXPECT_THAT(ert_messageOf(enlarge), testing::HasSubstr("a scale of 0.05 is too small"));
}

TEST(vlf_Pyramid, SurroundsThePictureWithABorder) {
  eim_ByteImage image(30, 20), reduced;
  image.fill(28);
  vlf_Pyramid pyramid(image, image.rect());
  for (const float softening : {0.0f, 0.5f}) {
    pyramid.reduce(1, reduced, {3, 2, softening});
    EXPECT_EQ(reduced.width(), 29 + 6);
    EXPECT_EQ(reduced.height(), 19 + 4);
    // Half way to grey with each pixel.
    const uint8 border[] = {softening > 0 ? uint8(78) : uint8(128), softening > 0 ? uint8(103) : uint8(128)};
    for (int32 i = 0; i < 2; ++i) {
      EXPECT_EQ(reduced.row(10)[2 - i], border[i]);
      EXPECT_EQ(reduced.row(10)[32 + i], border[i]);
      EXPECT_EQ(reduced.row(1 - i)[15], border[i]);
      EXPECT_EQ(reduced.row(21 + i)[15], border[i]);
    }
    EXPECT_EQ(reduced.row(2)[3], 28);
  }
}
