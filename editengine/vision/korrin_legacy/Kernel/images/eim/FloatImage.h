#pragma once

#include "images/eim/NumberImage.h"

// The working images of filters, responses and sums.

// Takes over byte and int images and the magnitudes of complex ones; pastes them too, except int images.
class eim_FloatImage : public eim_NumberImage<eim_FloatImage, float> {
  ebs_CLASS(eim_FloatImage);

  using eim_NumberImage::eim_NumberImage;
  eim_FloatImage() = default;
  explicit eim_FloatImage(const ebs_Object& objectA) { *this = objectA; }

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_ImageType imageType() const override { return eim_ImageType::FloatImage; }
  void fields(ebs_Fields& fieldsA) override;

  // Both throw when there are no pixels.
  float min() const;
  float max() const;
  // Multiplies every pixel.
  eim_FloatImage& operator*=(float factorA);
  using eim_NumberImage::operator*=;

  // Becomes a part of a complex image.
  using eim_Image::copy;
  void copy(ebs_CmplConvType typeA, const eim_Image& imageA);

  // Takes float images.
  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA) override;

  static const eim_CopyTexts kCopyTexts;

 protected:
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
  // With its pixels spread from black to white.
  void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
};

// Takes over and pastes byte and float images.
class eim_IntImage : public eim_NumberImage<eim_IntImage, int32> {
  ebs_CLASS(eim_IntImage);

  using eim_NumberImage::eim_NumberImage;
  eim_IntImage() = default;
  explicit eim_IntImage(const ebs_Object& objectA) { *this = objectA; }

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_ImageType imageType() const override { return eim_ImageType::IntImage; }
  void fields(ebs_Fields& fieldsA) override;

  // Becomes a part of a complex image.
  using eim_Image::copy;
  void copy(ebs_CmplConvType typeA, const eim_Image& imageA);

  static const eim_CopyTexts kCopyTexts;

 protected:
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
};
