#pragma once

#include "images/eim/PixelImage.h"

// The results of frequency transforms and filters. Both classes take over and paste byte, float, complex and
// amplitude/phase images. Of a float, the second drops the sign.

class eim_ComplexImage : public eim_PixelImage<eim_ComplexImage, ebs_Complex> {
  ebs_CLASS(eim_ComplexImage);

  using eim_PixelImage::eim_PixelImage;

  eim_Image& operator=(const eim_Image& imageA) override;
  // Floats cannot be added.
  eim_Image& operator+=(const eim_Image& imageA) override;
  eim_Image& operator-=(const eim_Image& imageA) override;
  eim_Image& operator*=(const eim_Image& imageA) override;
  // Adds a constant to every pixel.
  eim_Image& operator+=(const ebs_Complex& complexA);

  eim_ImageType imageType() const override { return eim_ImageType::ComplexImage; }
  void fields(ebs_Fields& fieldsA) override;

  static const eim_CopyTexts kCopyTexts;

 protected:
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
};

class eim_AbsPhaseImage : public eim_PixelImage<eim_AbsPhaseImage, ebs_AbsPhase> {
  ebs_CLASS(eim_AbsPhaseImage);

  using eim_PixelImage::eim_PixelImage;

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_Image& operator*=(const eim_Image& imageA) override;

  eim_ImageType imageType() const override { return eim_ImageType::AbsPhaseImage; }
  void fields(ebs_Fields& fieldsA) override;

  static const eim_CopyTexts kCopyTexts;

 protected:
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
};

// The target gets the size of a complex or amplitude/phase image and, for each pixel, what the function makes of the
// given part of it. False, and nothing happens, when the image is neither.
template <class Pixel, class Function>
bool eim_takePart(const eim_Image& imageA, ebs_CmplConvType typeA, eim_TmplImage<Pixel>& targetA, Function functionA) {
  return eim_withImage<eim_ComplexImage, eim_AbsPhaseImage>(imageA, [&](const auto& sourceA) {
    targetA.size(sourceA.width(), sourceA.height());
    std::transform(sourceA.begin(), sourceA.end(), targetA.begin(),
                   [&](const auto& pixel) { return functionA(eim_part(pixel, typeA)); });
  });
}
