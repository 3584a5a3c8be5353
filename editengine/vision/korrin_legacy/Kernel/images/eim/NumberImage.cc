#include "images/eim/NumberImage.h"

#include <functional>

#include "images/eim/ByteImage.h"
#include "images/eim/FloatImage.h"
#include "images/eim/ShortImage.h"

namespace {

// An operation of a pixel with a number that is first brought to the pixel's type. Integers wrap.
template <class Function, class Pixel, class Number>
Pixel combined(Pixel pixelA, Number numberA) {
  const Pixel number = eim_toPixel<Pixel>(numberA);
  if constexpr (std::is_integral_v<Pixel>) {
    return static_cast<Pixel>(Function()(uint32(pixelA), uint32(number)));
  } else {
    return Function()(pixelA, number);
  }
}

constexpr auto kSum = [](auto pixelA, auto numberA) { return combined<std::plus<>>(pixelA, numberA); };
constexpr auto kDifference = [](auto pixelA, auto numberA) { return combined<std::minus<>>(pixelA, numberA); };
constexpr auto kProduct = [](auto pixelA, auto numberA) {
  if constexpr (std::is_floating_point_v<decltype(numberA)>) {
    return eim_toPixel<decltype(pixelA)>(pixelA * numberA);
  } else {
    return combined<std::multiplies<>>(pixelA, numberA);
  }
};

}  // namespace

template <class Self, class Pixel>
template <class Function>
Self& eim_NumberImage<Self, Pixel>::compute(const eim_Image& imageA, const char* signA, const char* refusalA,
                                            Function functionA) {
  if constexpr (std::is_same_v<Pixel, int16>) {
    this->template combine<eim_ByteImage, eim_ShortImage, eim_IntImage, eim_FloatImage>(imageA, signA, refusalA,
                                                                                        functionA);
  } else {
    this->template combine<eim_ByteImage, eim_IntImage, eim_FloatImage>(imageA, signA, refusalA, functionA);
  }
  return static_cast<Self&>(*this);
}

template <class Self, class Pixel>
eim_Image& eim_NumberImage<Self, Pixel>::operator+=(const eim_Image& imageA) {
  return compute(imageA, "+=", "attempt to add an unknown type", kSum);
}

template <class Self, class Pixel>
eim_Image& eim_NumberImage<Self, Pixel>::operator-=(const eim_Image& imageA) {
  return compute(imageA, "-=", "attempt to subtract an unknown type", kDifference);
}

template <class Self, class Pixel>
eim_Image& eim_NumberImage<Self, Pixel>::operator*=(const eim_Image& imageA) {
  return compute(imageA, "*=", "attempt to multiply with an unknown type", kProduct);
}

template <class Self, class Pixel>
ets_IntRect eim_NumberImage<Self, Pixel>::resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA,
                                                   int32 heightA) {
  if (!sectionA.isEmpty()) return eim_rescale(imageA, sectionA, widthA, heightA, static_cast<Self&>(*this));
  this->size(widthA, heightA);
  this->fill(0);
  return sectionA;
}

template <class Self, class Pixel>
void eim_NumberImage<Self, Pixel>::turn(const eim_Image& imageA, float angleA, int32 centerXA, int32 centerYA) {
  const Self* const source = dynamic_cast<const Self*>(&imageA);
  if (!source) throw ert_Error("rotate: only %s allowed as first argument", Self::staticClassId().name());
  if constexpr (std::is_same_v<Pixel, uint8> || std::is_same_v<Pixel, float>) {
    centerXA = std::max(std::min(centerXA, source->width() - 1), 0);
    centerYA = std::max(std::min(centerYA, source->height() - 1), 0);
  } else if (centerXA < 0 || centerXA > source->width() || centerYA < 0 || centerYA > source->height()) {
    throw ert_NotImplementedError("rotate: rotation center not within image : not implemented ");
  }
  if (source == this) {
    eim_turn(Self(*source), angleA, centerXA, centerYA, *this);
  } else {
    eim_turn(*source, angleA, centerXA, centerYA, *this);
  }
}

eim_ByteImage eim_ByteImage::operator+(const eim_Image& imageA) const {
  return eim_ByteImage(*this).compute(imageA, "+", "attempt to add an unknown type", kSum);
}

eim_ByteImage eim_ByteImage::operator-(const eim_Image& imageA) const {
  return eim_ByteImage(*this).compute(imageA, "-", "attempt to subtract an unknown type", kDifference);
}

eim_ByteImage eim_ByteImage::operator*(const eim_Image& imageA) const {
  return eim_ByteImage(*this).compute(imageA, "*", "attempt to subtract an unknown type", kProduct);
}

template class eim_NumberImage<eim_ByteImage, uint8>;
template class eim_NumberImage<eim_ShortImage, int16>;
template class eim_NumberImage<eim_IntImage, int32>;
template class eim_NumberImage<eim_FloatImage, float>;
