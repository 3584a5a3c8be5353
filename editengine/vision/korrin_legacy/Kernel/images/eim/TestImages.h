#pragma once

#include "images/eim/RGBByteImage.h"

// Pictures for tests, the same on every processor.

// A wave from 0 to 255.
inline int32 eim_testWave(int32 atA, int32 lengthA) { return std::abs(atA % (2 * lengthA) - lengthA) * 255 / lengthA; }

// Smooth in all channels, with fine waves in red.
inline eim_RGBByteImage eim_testPicture(int32 widthA, int32 heightA) {
  eim_RGBByteImage image(widthA, heightA);
  for (int32 y = 0; y < heightA; ++y) {
    for (int32 x = 0; x < widthA; ++x) {
      image.row(y)[x] = {uint8((3 * eim_testWave(x + 2 * y, 61) + eim_testWave(3 * x + y, 20)) / 4),
                         uint8((eim_testWave(2 * x + 100, 83) + eim_testWave(3 * y, 97)) / 2),
                         uint8(eim_testWave(x + y + 40, 150))};
    }
  }
  return image;
}

template <class Image>
Image eim_testNoise(int32 widthA, int32 heightA) {
  Image image(widthA, heightA);
  uint32 seed = 1;
  for (auto& pixel : image) {
    seed = ebs_randomInt(seed);
    pixel = static_cast<typename Image::value_type>(seed >> 9);
  }
  return image;
}
