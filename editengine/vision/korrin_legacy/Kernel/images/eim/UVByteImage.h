#pragma once

#include "images/eim/PixelImage.h"

// The chrominance half of a colour picture: a u and a v byte for each pixel. Takes over and pastes images of its class;
// also takes over pre-images.
class eim_UVByteImage : public eim_PixelImage<eim_UVByteImage, ebs_UVByte> {
  ebs_CLASS(eim_UVByteImage);

  using eim_PixelImage::eim_PixelImage;

  eim_Image& operator=(const eim_Image& imageA) override;
  eim_ImageType imageType() const override { return eim_ImageType::UVByteImage; }
  void fields(ebs_Fields& fieldsA) override;

  static const eim_CopyTexts kCopyTexts;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
  void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) override;
};

using eim_UVByteImagePtr = ert_TmplPtr<eim_UVByteImage>;
