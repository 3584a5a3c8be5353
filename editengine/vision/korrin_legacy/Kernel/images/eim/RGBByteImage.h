#pragma once

#include "images/eim/PixelImage.h"

// A colour picture: what the facade receives from camera or photo, and the form in which images are painted and stored.
// Takes over and pastes byte and luminance/chrominance images, takes over pre-images and bitmaps, warps byte and colour
// images. On streams of picture files it is written and read as a picture.
class eim_RGBByteImage : public eim_PixelImage<eim_RGBByteImage, ebs_RGBByte> {
  ebs_CLASS(eim_RGBByteImage);

  using eim_PixelImage::eim_PixelImage;
  eim_RGBByteImage() = default;
  explicit eim_RGBByteImage(const ebs_Object& objectA) { *this = objectA; }

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_RGBByteImage& operator=(const egr_Bitmap& bitmapA);
  // Masks cannot take colours.
  egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const override;

  // Channels stay between 0 and 255.
  eim_Image& operator+=(const eim_Image& imageA) override;
  eim_Image& operator-=(const eim_Image& imageA) override;

  eim_ImageType imageType() const override { return eim_ImageType::RGBByteImage; }
  void fields(ebs_Fields& fieldsA) override;

  void fill(uint8 redA, uint8 greenA, uint8 blueA) { eim_TmplImage::fill({redA, greenA, blueA}); }
  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA) override;

  static const eim_CopyTexts kCopyTexts;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
  // An empty section gives an empty image.
  ets_IntRect resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA, int32 heightA) override;
  void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const override;
};
