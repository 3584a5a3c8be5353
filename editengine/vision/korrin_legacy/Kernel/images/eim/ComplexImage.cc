#include "images/eim/ComplexImage.h"

#include "images/eim/ByteImage.h"
#include "images/eim/FloatImage.h"

namespace {

ebs_Complex product(const ebs_Complex& aA, const ebs_Complex& bA) {
  return {aA.reE * bA.reE - aA.imE * bA.imE, aA.imE * bA.reE + aA.reE * bA.imE};
}

// An operation of complex numbers with any pixel.
constexpr auto asComplex = [](auto functionA) {
  return [functionA](const ebs_Complex& pixel, const auto& other) {
    return functionA(pixel, eim_toPixel<ebs_Complex>(other));
  };
};

}  // namespace

const eim_CopyTexts eim_ComplexImage::kCopyTexts = {
    .cutFromItself = "void eim_ComplexImage::copy( const eim_Image&, const ets_IntRect& ): ",
    .pasteIntoItself = "void eim_ComplexImage::copy( int32 xA, int32, const eim_Image&, const ets_IntRect& ): ",
    .outside = "void eim_ComplexImage::copy( int32, int32, const eim_Image& ): "};

eim_Image& eim_ComplexImage::operator=(const eim_Image& imageA) {
  if (&imageA != this && !takePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(imageA)) {
    throw ert_Error(
        "eim_Image& eim_ComplexImage::operator=( const eim_Image& imageA ): attempt to copy an unknown type");
  }
  return *this;
}

void eim_ComplexImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("void eim_ComplexImage::copy( const eim_Image&, const ets_IntRect& ): source image type unknown");
  }
}

eim_Image& eim_ComplexImage::operator+=(const eim_Image& imageA) {
  return combine<eim_ByteImage, eim_ComplexImage, eim_AbsPhaseImage>(
      imageA, "+=", "attempt to add an unknown type", asComplex([](const ebs_Complex& a, const ebs_Complex& b) {
        return ebs_Complex{a.reE + b.reE, a.imE + b.imE};
      }));
}

eim_Image& eim_ComplexImage::operator-=(const eim_Image& imageA) {
  return combine<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(
      imageA, "-=", "attempt to subtract an unknown type", asComplex([](const ebs_Complex& a, const ebs_Complex& b) {
        return ebs_Complex{a.reE - b.reE, a.imE - b.imE};
      }));
}

eim_Image& eim_ComplexImage::operator*=(const eim_Image& imageA) {
  return combine<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(
      imageA, "*=", "attempt to multiply with an unknown type", asComplex(product));
}

eim_Image& eim_ComplexImage::operator+=(const ebs_Complex& complexA) {
  for (ebs_Complex& pixel : *this) pixel = {pixel.reE + complexA.reE, pixel.imE + complexA.imE};
  return *this;
}

void eim_ComplexImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  pixelFields(fieldsA);
}

const eim_CopyTexts eim_AbsPhaseImage::kCopyTexts = {
    .cutFromItself = "copy( const eim_Image&, const ets_IntRect& ): ",
    .pasteIntoItself = "eim_AbsPhaseImage::copy( int32 xA, int32, const eim_Image&, const ets_IntRect& ): ",
    .outside = "eim_AbsPhaseImage::copy( int32, int32, const eim_Image& ): ",
    .outsideWarns = true};

eim_Image& eim_AbsPhaseImage::operator=(const eim_Image& imageA) {
  if (&imageA != this && !takePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(imageA)) {
    throw ert_Error(
        "eim_Image& eim_AbsPhaseImage::operator=( const eim_Image& imageA ): attempt to copy an unknown type");
  }
  return *this;
}

void eim_AbsPhaseImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("eim_AbsPhaseImage::copy( const eim_Image&, const ets_IntRect& ): source image type unknown");
  }
}

eim_Image& eim_AbsPhaseImage::operator*=(const eim_Image& imageA) {
  return combine<eim_ByteImage, eim_FloatImage, eim_ComplexImage, eim_AbsPhaseImage>(
      imageA, "*=", "attempt to multiply with an unknown type", [](const ebs_AbsPhase& pixel, const auto& other) {
        const auto factor = eim_toPixel<ebs_AbsPhase>(other);
        return ebs_AbsPhase{pixel.absE * factor.absE, ebs_Phase(pixel.phaseE.units() + factor.phaseE.units())};
      });
}

void eim_AbsPhaseImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  pixelFields(fieldsA);
}
