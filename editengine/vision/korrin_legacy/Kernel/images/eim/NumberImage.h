#pragma once

#include "images/eim/PixelImage.h"

// What the images of bytes, 16- and 32-bit integers and floats have in common. They compute with each other: integers
// wrap, and take floats towards zero, bytes none below 0.
template <class Self, class Pixel>
class eim_NumberImage : public eim_PixelImage<Self, Pixel> {
 public:
  using eim_PixelImage<Self, Pixel>::eim_PixelImage;

  eim_Image& operator+=(const eim_Image& imageA) override;
  eim_Image& operator-=(const eim_Image& imageA) override;
  eim_Image& operator*=(const eim_Image& imageA) override;

 protected:
  // An empty section gives an image of zeros.
  ets_IntRect resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA, int32 heightA) override;
  // Takes images of the same class. A centre outside the image is moved to its side by bytes and floats, refused by the
  // others.
  void turn(const eim_Image& imageA, float angleA, int32 centerXA, int32 centerYA) override;

  // combine, with the classes that this one computes with.
  template <class Function>
  Self& compute(const eim_Image& imageA, const char* signA, const char* refusalA, Function functionA);
};
