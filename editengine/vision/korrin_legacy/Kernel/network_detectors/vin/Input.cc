#include "network_detectors/vin/Input.h"

#include "images/eim/FilterWarp.h"

namespace {

// The code of a pixel counts in units of 2 ^ -7.
constexpr int32 kGray = 128;
constexpr int32 kPixelExp = -7;
constexpr float kPixelUnit = 0.0078f;

template <class Image, class Convert>
void transform(const vin_Block<const uint8>& pixelsA, const vin_ImageSize& sizeA, Image& inputA, Convert convertA) {
  inputA.size(sizeA.w, sizeA.h);
  for (int32 y = 0; y < sizeA.h; ++y) {
    std::transform(pixelsA.row(y), pixelsA.row(y) + sizeA.w, inputA.row(y), convertA);
  }
}

}  // namespace

void vin_importPixels(const vin_Block<const uint8>& pixelsA, const vin_ImageSize& sizeA, vin_Image& inputA) {
  transform(pixelsA, sizeA, inputA, [](uint8 pixel) { return (pixel - kGray) * kPixelUnit; });
}

void vin_importPixels(const vin_Block<const uint8>& pixelsA, const vin_ImageSize& sizeA, vin_Int8Image& inputA) {
  transform(pixelsA, sizeA, inputA, [](uint8 pixel) { return static_cast<int8>(pixel - kGray); });
  inputA.expE = kPixelExp;
}

template <class Image>
void vin_warpPicture(const eim_ByteImage& pictureA, const ets_Float2DAlt& altA, const vin_ImageSize& sizeA,
                     Image& inputA) {
  if (pictureA.size() == 0) return vin_clear(inputA, sizeA);
  eim_ByteImage part;
  eim_filterWarp(part, pictureA, altA, sizeA.w, sizeA.h, 2.0f, true);
  vin_importPixels(vin_block(std::as_const(part), {}), sizeA, inputA);
}

template <class Image>
void vin_cutPicture(const eim_ByteImage& pictureA, const ets_Double2DVec& cornerA, const vin_ImageSize& sizeA,
                    Image& inputA) {
  const vin_Offset offset(ebs_round(cornerA.x), ebs_round(cornerA.y));
  if (vin_ImageSize(pictureA.width(), pictureA.height()).fits(offset, sizeA)) {
    return vin_importPixels(vin_block(pictureA, offset), sizeA, inputA);
  }
  ets_Float2DAlt toInput;
  toInput.vecE = ets_Float2DVec(-cornerA);
  vin_warpPicture(pictureA, toInput, sizeA, inputA);
}

template void vin_warpPicture(const eim_ByteImage&, const ets_Float2DAlt&, const vin_ImageSize&, vin_Image&);
template void vin_warpPicture(const eim_ByteImage&, const ets_Float2DAlt&, const vin_ImageSize&, vin_Int8Image&);
template void vin_cutPicture(const eim_ByteImage&, const ets_Double2DVec&, const vin_ImageSize&, vin_Image&);
template void vin_cutPicture(const eim_ByteImage&, const ets_Double2DVec&, const vin_ImageSize&, vin_Int8Image&);
