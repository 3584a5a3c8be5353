#pragma once

#include "images/eim/NumberImage.h"

class eim_RGBByteImage;

// Gray pixels from 0 to 255: what detectors and trackers work on. Takes over float, int, short and complex images, the
// luminance of colours, pre-images and bitmaps; pastes byte and float images; warps byte and colour images. On streams
// of picture files it is written and read as a picture.
class eim_ByteImage : public eim_NumberImage<eim_ByteImage, uint8> {
  ebs_CLASS(eim_ByteImage);

  using eim_NumberImage::eim_NumberImage;
  eim_ByteImage() = default;
  explicit eim_ByteImage(const ebs_Object& objectA) { *this = objectA; }

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_ByteImage& operator=(const egr_Bitmap& bitmapA);
  egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const override;

  eim_ByteImage operator+(const eim_Image& imageA) const;
  eim_ByteImage operator-(const eim_Image& imageA) const;
  eim_ByteImage operator*(const eim_Image& imageA) const;

  eim_ImageType imageType() const override { return eim_ImageType::ByteImage; }
  void fields(ebs_Fields& fieldsA) override;

  // Becomes a part of a complex image, or a short image, with the values from minA to maxA spread over 0 to 255.
  eim_ByteImage& import(const eim_Image& imageA, ebs_CmplConvType typeA, float minA, float maxA);
  // Becomes the blue (1), green (2) or red (3) channel or the luminance (4).
  eim_ByteImage& import(const eim_RGBByteImage& imageA, int32 channelA);

  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA) override;
  // Becomes the picture of another byte image under a map from this image's points to those of the other.
  void warpInverse(const eim_Image& imageA, const ets_VectorMap2D& mapA, int32 widthA, int32 heightA);

  // How binary streams hold the pixels.
  eim_CompressionType compressionType() const { return compressionTypeE; }
  void compressionType(eim_CompressionType typeA) { compressionTypeE = typeA; }

  static const eim_CopyTexts kCopyTexts;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const override;

 private:
  void patchFields(ebs_Fields& fieldsA);

  eim_CompressionType compressionTypeE = eim_4x4_PATCH;
};

using eim_ByteImagePtr = ert_TmplPtr<eim_ByteImage>;
