#include "foundation/ebs/ObjectTest.h"
#include "images/eim/Library.h"
#include "images/eim/PreImage.h"
#include "images/eim/PyramidalImage.h"
#include "images/eim/SegmLCByteImage.h"
#include "images/eim/TestImages.h"

// Luminance/chrominance images, and what is made of images of every colour kind: pyramids and pre-images.

namespace {

using testing::ElementsAre;
using testing::EndsWith;

class Colors : public testing::Test {
 protected:
  Colors() { eim_initLib(); }
};

template <class Image>
Image cut(const Image& imageA, const ets_IntRect& sectionA) {
  Image section;
  section.copy(imageA, sectionA);
  return section;
}

TEST_F(Colors, ConvertBetweenLuminanceAndRGB) {
  constexpr struct {
    ebs_RGBByte color;
    uint8 y;
    ebs_UVByte uv;
  } kColors[] = {{{255, 0, 0}, 76, {91, 255}}, {{0, 0, 255}, 29, {239, 102}}, {{90, 90, 90}, 90, {128, 128}}};
  for (const auto& [color, y, uv] : kColors) {
    EXPECT_EQ(eim_luminance(color), y);
    EXPECT_EQ(eim_chrominance(color), uv);
  }
  EXPECT_EQ(eim_color(0, {255, 128}), (ebs_RGBByte{0, 0, 255}));
  const eim_RGBByteImage picture = eim_testPicture(30, 20);
  eim_RGBByteImage back;
  back = eim_SegmLCByteImage(picture);
  for (int32 i = 0; i < picture.size(); ++i) {
    EXPECT_NEAR(back[i].rE, picture[i].rE, 3);
    EXPECT_NEAR(back[i].gE, picture[i].gE, 3);
    EXPECT_NEAR(back[i].bE, picture[i].bE, 3);
  }
}

// Any section of an image whose chrominance is coarser shows what the whole image shows there.
TEST_F(Colors, KeepCoarseChrominanceInPlace) {
  const eim_RGBByteImage picture = eim_testPicture(37, 29);
  for (const int32 ratio : {0, 1, 2}) {
    eim_SegmLCByteImage image(picture);
    image.log2SizeRatio(ratio);
    const eim_RGBByteImage whole(image);
    for (const ets_IntRect& section : {ets_IntRect(3, 1, 9, 7), ets_IntRect(0, 0, 37, 29), ets_IntRect(5, 6, 6, 7),
                                       ets_IntRect(2, 11, 37, 28), ets_IntRect(1, 2, 20, 29)}) {
      SCOPED_TRACE(testing::Message() << "ratio " << ratio << " from " << section.vecMin.x << ", " << section.vecMin.y);
      const eim_SegmLCByteImage part = cut(image, section);
      EXPECT_EQ(eim_RGBByteImage(part), cut(whole, section));
      // Also cut again, mirrored, refined, pasted and stored.
      const ets_IntRect inner(part.width() / 3, part.height() / 2, part.width(), part.height());
      EXPECT_EQ(eim_RGBByteImage(cut(part, inner)), cut(eim_RGBByteImage(part), inner));
      eim_SegmLCByteImage mirrored = part;
      eim_RGBByteImage mirroredColors(part);
      for (eim_Image* const changed : {static_cast<eim_Image*>(&mirrored), static_cast<eim_Image*>(&mirroredColors)}) {
        changed->mirrorX();
        changed->mirrorY();
      }
      EXPECT_EQ(eim_RGBByteImage(mirrored), mirroredColors);
      eim_SegmLCByteImage fine = part;
      fine.log2SizeRatio(0);
      EXPECT_EQ(eim_RGBByteImage(fine), eim_RGBByteImage(part));
      eim_SegmLCByteImage target(picture);
      target.copy(-part.width() / 2, 2, part, part.rect(), UVSampleFast);
      eim_RGBByteImage targetColors{eim_SegmLCByteImage(picture)};
      targetColors.copy(-part.width() / 2, 2, part);
      EXPECT_EQ(eim_RGBByteImage(target), targetColors);
      ebs_testStreams(part);
    }
  }
}

TEST_F(Colors, ShareTheirImages) {
  const auto y = ert_make<eim_ByteImage>(640, 480);
  const auto uv = ert_make<eim_UVByteImage>(320, 240);
  eim_SegmLCByteImage image;
  image.imagePtr(y, uv);
  EXPECT_EQ(image.log2SizeRatio(), 1);
  EXPECT_EQ(&image.uvImage(), uv.ptr());
  const auto refusal = [&] { return ert_messageOf([&] { image.imagePtr(y, uv); }); };
  for (const auto& [width, height] : {std::pair(320, 241), std::pair(0, 0), std::pair(640, 240)}) {
    uv->size(width, height);
    EXPECT_THAT(refusal(), EndsWith(": failed to determine a consistent log2SizeRatio"));
  }
  // Whoever shares them may have changed one since.
  EXPECT_THAT(ert_messageOf([&] { eim_RGBByteImage().copy(0, 0, image); }), EndsWith("640x240 versus 640x480"));
  EXPECT_THAT(ert_messageOf([&] { image.imagePtr(uv, y); }), EndsWith("yImagePtrA is 0 or invalid"));

  // The older form says nothing about the ratio.
  EXPECT_EQ(dynamic_cast<eim_SegmLCByteImage&>(
                *ebs_objectFrom("eim_SegmLCByteImage 1.00 luminance image (y): eim_ByteImage 1.00 width = 3 height = 1 "
                                "1 2 3 chrominance image (uv): eim_UVByteImage 1.00 width = 2 height = 1 "
                                "[u = 1, v = 2], [u = 3, v = 4]"))
                .log2SizeRatio(),
            1);
}

TEST_F(Colors, Scale) {
  eim_SegmLCByteImage image(eim_testPicture(41, 30)), scaled;
  const eim_SegmLCByteImage fine = image;
  for (const int32 ratio : {0, 1}) {
    image.log2SizeRatio(ratio);
    EXPECT_EQ(scaled.rescale(image, {0, 0, 41, 30}, 20, 22), ets_IntRect(0, 0, 40, 30));
    eim_ByteImage y;
    y.rescale(fine.yImage(), 20, 22);
    EXPECT_EQ(scaled.yImage(), y);
    for (int32 i = 0; i < 20; ++i) {
      EXPECT_NEAR(scaled.uvImage()[i].uE, (fine.uvImage()[2 * i].uE + fine.uvImage()[2 * i + 1].uE) / 2,
                  ratio ? 12 : 1);
    }
  }
}

TEST_F(Colors, ResampleChrominance) {
  eim_ByteImage square(3, 3), row(4, 1), half;
  for (int32 i = 0; i < 9; ++i) square[i] = 10 * (i + 1);
  for (int32 i = 0; i < 4; ++i) row[i] = 4 * i;
  eim_downsampleBy2(square, half, UVSampleFast);
  EXPECT_THAT(half, ElementsAre(30, 45, 75, 90));
  eim_downsampleBy2(row, half, UVSampleSmooth);
  EXPECT_THAT(half, ElementsAre(4, 10));
  eim_UVByteImage uv(2, 1);
  uv[1] = {100, 50};
  eim_upsampleBy2(uv, uv, UVSampleSmooth);
  EXPECT_EQ(uv.height(), 2);
  EXPECT_EQ(uv.row(1)[1], (ebs_UVByte{0, 0}));
  EXPECT_EQ(uv.row(1)[2], (ebs_UVByte{50, 25}));
  EXPECT_EQ(uv.row(1)[3], (ebs_UVByte{100, 50}));
  EXPECT_THAT(ert_messageOf([&] { eim_downsampleBy2(uv, uv, eim_YuvSampleType(3)); }),
              EndsWith("const eim_YuvSampleType& ): undefined UV sample type"));
  EXPECT_THROW(eim_SegmLCByteImage().log2SizeRatio(-1), ert_Error);
}

TEST_F(Colors, MakePyramids) {
  eim_PyramidalImage pyramid;
  pyramid.depth(3);
  eim_ByteImage bytes(4, 4);
  for (int32 i = 0; i < 16; ++i) bytes[i] = 5 * i;
  pyramid = bytes;
  pyramid += pyramid;
  EXPECT_THAT(dynamic_cast<const eim_ByteImage&>(pyramid.image(1)), ElementsAre(25, 45, 105, 125));
  EXPECT_THAT(dynamic_cast<const eim_ByteImage&>(pyramid.image(2)), ElementsAre(75));

  // Each kind of colour image as its channels.
  const eim_RGBByteImage picture = eim_testPicture(24, 16);
  pyramid = picture;
  eim_PyramidalImage green, copy = pyramid;
  green.depth(3);
  green = eim_ByteImage().import(picture, 2);
  EXPECT_EQ(eim_ByteImage().import(dynamic_cast<eim_RGBByteImage&>(copy.image(2)), 2), green.image(2));
  pyramid = eim_SegmLCByteImage(picture);
  EXPECT_EQ(pyramid.image(2).width(), 6);

  EXPECT_EQ(ert_messageOf([&] { pyramid.size(64, 50); }),
            "ert_RangeError void eim_PyramidalImage::size( int32 widthA, int32 heightA ): cannot allocate pyramid of "
            "depth 3 from width = 64 and height = 50");
  EXPECT_THAT(ert_messageOf([&] { pyramid.image(3); }), EndsWith("indexA = 3 is out of range [ 0, 2 ]"));
  EXPECT_THAT(ert_messageOf([&] { pyramid.depth(0); }), EndsWith("depthA = 0 must be higher than 0"));
  EXPECT_THAT(ert_messageOf([&] { pyramid = eim_UVByteImage(4, 4); }),
              EndsWith("instance of baseImageL 'eim_UVByteImage' is not handled"));
  EXPECT_FALSE(pyramid == bytes);
  EXPECT_THROW((void)(pyramid == copy), ert_NotImplementedError);
}

// Holds two images as they are.
class Stored : public eim_PreImage {
 public:
  int32 width() const override { return yE.width(); }
  int32 height() const override { return yE.height(); }
  bool hasByteImage() const override { return yE.size() > 0; }
  bool hasUVByteImage() const override { return uvE.size() > 0; }
  void getByteImage(eim_ByteImage& imageA) const override { imageA = yE; }
  void getUVByteImage(eim_UVByteImage& imageA) const override { imageA = uvE; }

  eim_ByteImage yE;
  eim_UVByteImage uvE;
};

TEST_F(Colors, ComeBackFromPreImages) {
  Stored stored;
  eim_RGBByteImage colors;
  EXPECT_THAT(ert_messageOf([&] { colors = eim_RGBByteImage(stored); }), EndsWith("pre image has no byte image"));
  const eim_SegmLCByteImage picture(eim_testPicture(6, 4));
  stored.yE = picture.yImage();
  static_cast<ebs_Object&>(colors) = stored;
  EXPECT_EQ(colors, eim_RGBByteImage(stored.yE));
  stored.uvE = picture.uvImage();
  static_cast<ebs_Object&>(colors) = stored;
  EXPECT_EQ(colors, eim_RGBByteImage(picture));
  eim_SegmLCByteImage back;
  stored.getImage(back);
  EXPECT_EQ(back, picture);
}

}  // namespace
