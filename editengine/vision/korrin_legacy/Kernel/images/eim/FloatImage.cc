#include "images/eim/FloatImage.h"

#include "images/eim/ByteImage.h"
#include "images/eim/ComplexImage.h"

namespace {

template <class Image>
void copyPart(const eim_Image& imageA, ebs_CmplConvType typeA, Image& targetA, const char* signatureA) {
  using Pixel = typename Image::value_type;
  if (imageA.size() == 0) throw ert_Error("%s: source image is empty", signatureA);
  if (!eim_isPart(typeA)) throw ert_Error("%s: conversion type not supported", signatureA);
  if (!eim_takePart(imageA, typeA, targetA, eim_toPixel<Pixel, float>)) {
    throw ert_Error("%s: this copy function is only allowed for comlex and absPhase image arguments", signatureA);
  }
}

}  // namespace

const eim_CopyTexts eim_FloatImage::kCopyTexts = {
    .cutFromItself = "eim_FloatImage::copy( const eim_Image&, const ets_IntRect& ): ",
    .pasteIntoItself = "eim_FloatImage::copy( int32 xA, int32, const eim_Image&, const ets_IntRect& ): ",
    .outside = "eim_FloatImage::copy( int32, int32, const eim_Image& ): ",
    .margin = 0};

eim_Image& eim_FloatImage::operator=(const eim_Image& imageA) {
  if (&imageA != this &&
      !takePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage, eim_IntImage>(imageA)) {
    throw ert_Error("eim_FloatImage::operator=( const eim_Image& ): attempt to copy an unknown type");
  }
  return *this;
}

void eim_FloatImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("eim_FloatImage::copy( const eim_Image&, const ets_IntRect& ): source image type unknown");
  }
}

void eim_FloatImage::copy(ebs_CmplConvType typeA, const eim_Image& imageA) {
  copyPart(imageA, typeA, *this, "eim_FloatImage::copy( ebs_CmplConvType, const eim_Image& )");
}

void eim_FloatImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  pixelFields(fieldsA);
}

float eim_FloatImage::min() const {
  if (size() == 0) throw ert_Error("min: image is empty");
  return *std::min_element(begin(), end());
}

float eim_FloatImage::max() const {
  if (size() == 0) throw ert_Error("max: image is empty");
  return *std::max_element(begin(), end());
}

eim_FloatImage& eim_FloatImage::operator*=(float factorA) {
  for (float& pixel : *this) pixel *= factorA;
  return *this;
}

void eim_FloatImage::warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA) {
  const auto* const source = dynamic_cast<const eim_FloatImage*>(&imageA);
  if (!source) throw ert_Error("warp: only eim_FloatImage allowed as first argument");
  if (source == this) return warp(eim_FloatImage(*this), altA, widthA, heightA);
  eim_warp(*source, altA.inverse(), widthA, heightA, *this);
}

void eim_FloatImage::draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  const float darkest = min(), range = max() - darkest;
  eim_ByteImage gray(width(), height());
  std::transform(begin(), end(), gray.begin(),
                 [&](float value) { return eim_toPixel<uint8>((value - darkest) * 255 / (range == 0 ? 1 : range)); });
  gray.paint(graphicsA, xA, yA);
}

const eim_CopyTexts eim_IntImage::kCopyTexts = {
    .cutFromItself = "eim_IntImage::copy( const eim_Image&, const ets_IntRect& ): ",
    .pasteIntoItself = "eim_IntImage::copy( int32 xA, int32, const eim_Image&, const ets_IntRect& ): ",
    .outside = "eim_IntImage::copy( int32, int32, const eim_Image& ): ",
    .margin = 0};

eim_Image& eim_IntImage::operator=(const eim_Image& imageA) {
  if (&imageA != this && !takePixels<eim_ByteImage, eim_FloatImage, eim_IntImage>(imageA)) {
    throw ert_Error("eim_Image& eim_IntImage::operator=( const eim_Image& imageA ): attempt to copy an unknown type");
  }
  return *this;
}

void eim_IntImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_ByteImage, eim_FloatImage, eim_IntImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("eim_IntImage::copy( const eim_Image&, const ets_IntRect& ): source image type unknown");
  }
}

void eim_IntImage::copy(ebs_CmplConvType typeA, const eim_Image& imageA) {
  copyPart(imageA, typeA, *this, "void eim_IntImage::copy( ebs_CmplConvType typeA, const eim_Image& imageA )");
}

void eim_IntImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  pixelFields(fieldsA);
}
