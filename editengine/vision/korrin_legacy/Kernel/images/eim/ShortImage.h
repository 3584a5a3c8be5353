#pragma once

#include "images/eim/NumberImage.h"

class eim_RGBByteImage;
class eim_SegmLCByteImage;

// 16-bit pixels for intermediate results with a wider range than bytes. Takes over byte, int, float and complex images
// and the luminance of colours; pastes byte and float images.
class eim_ShortImage : public eim_NumberImage<eim_ShortImage, int16> {
  ebs_CLASS(eim_ShortImage);

  using eim_NumberImage::eim_NumberImage;

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_ImageType imageType() const override { return eim_ImageType::ShortImage; }
  void fields(ebs_Fields& fieldsA) override;

  // Becomes a part of a complex image, a channel of a colour image (1 blue, 2 green, 3 red, 4 luminance) or a
  // luminance, with the values from minA to maxA spread over -32767 to 32767.
  eim_ShortImage& import(const eim_Image& imageA, ebs_CmplConvType typeA, float minA, float maxA);
  eim_ShortImage& import(const eim_RGBByteImage& imageA, int32 channelA, float minA, float maxA);
  eim_ShortImage& import(const eim_SegmLCByteImage& imageA, float minA, float maxA);

  static const eim_CopyTexts kCopyTexts;

 protected:
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const override;
};
