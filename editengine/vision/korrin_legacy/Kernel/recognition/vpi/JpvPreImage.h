#pragma once

#include "foundation/ebs/Test.h"
#include "images/eim/PreImage.h"
#include "recognition/vpi/CodedPicture.h"

// A picture that vpi_Jpv has coded.
class vpi_JpvPreImage : public eim_PreImage {
  ebs_CLASS(vpi_JpvPreImage);

  void fields(ebs_Fields& fieldsA) override;

  int32 width() const override { return pictureE.widthE; }
  int32 height() const override { return pictureE.heightE; }
  bool hasByteImage() const override { return true; }
  bool hasUVByteImage() const override { return pictureE.uvDataE.size() > 0; }
  void getByteImage(eim_ByteImage& imageA) const override { pictureE.getByteImage(imageA); }
  void getUVByteImage(eim_UVByteImage& imageA) const override { pictureE.getUVByteImage(imageA); }

  vpi_CodedPicture pictureE;
  int32 binarySizeE = 0;  // of the whole object in binary
};

// Takes gray pictures and those in RGB or luminance and chrominance. On failure the pre-image stays as it is.
class vpi_JpvPreImageCreator : public eim_PreImageCreator {
  ebs_CLASS(vpi_JpvPreImageCreator);

  void fields(ebs_Fields& fieldsA) override;

  const ebs_ClassId& preImageClassId() const override { return vpi_JpvPreImage::staticClassId(); }
  using eim_PreImageCreator::createPreImage;
  void createPreImage(const eim_Image& imageA, eim_PreImage& preImageA) const override;
  void createPreImage(const char* fileNameA, eim_PreImage& preImageA) const override;

  vpi_PictureCoder coderE;
};

// Checks a creator: a coloured pattern must come back much as it was, and small images with their size.
class vpi_PreImageTest : public ebs_Test {
  ebs_CLASS(vpi_PreImageTest);

  void fields(ebs_Fields& fieldsA) override;
  void run() const override;

  ebs_ObjectRef preImageCreatorE;
};
