#include "network_detectors/vtp/Pixels.h"

#include "images/eim/ByteImage.h"
#include "images/eim/RGBByteImage.h"

namespace {

// Calls the function with the four pixels around a position, and how much each counts.
template <class Pixel, class Function>
void aroundPosition(const eim_TmplImage<Pixel>& imageA, const ets_Float2DVec& posA, Function functionA) {
  const int32 width = imageA.width(), height = imageA.height();
  if (width < 2 || height < 2) return;
  // In this order a position that is no number becomes one inside.
  const float x = std::max(0.51f, std::min(width - 0.51f, posA.x));
  const float y = std::max(0.51f, std::min(height - 0.51f, posA.y));
  const int32 right = std::min(ebs_round(x), width - 1), lower = std::min(ebs_round(y), height - 1);
  const float fx = x - right + 0.5f, fy = y - lower + 0.5f;
  const Pixel* const upperRow = imageA.row(lower - 1) + right;
  const Pixel* const lowerRow = imageA.row(lower) + right;
  functionA(upperRow[-1], upperRow[0], lowerRow[-1], lowerRow[0], fx, fy);
}

float blend(uint8 upperLeftA, uint8 upperRightA, uint8 lowerLeftA, uint8 lowerRightA, float fxA, float fyA) {
  const float upper = upperRightA * fxA + upperLeftA * (1 - fxA);
  const float lower = lowerRightA * fxA + lowerLeftA * (1 - fxA);
  return lower * fyA + upper * (1 - fyA);
}

// This runs for each pixel of a picture, where a cast that looks the class up would take longer than all the rest.
const eim_ByteImage* asGray(const eim_Image& imageA) {
  return imageA.imageType() == eim_ImageType::ByteImage ? static_cast<const eim_ByteImage*>(&imageA) : nullptr;
}

const eim_RGBByteImage& asColor(const eim_Image& imageA, const char* signatureA) {
  if (imageA.imageType() != eim_ImageType::RGBByteImage) {
    throw ert_Error("%s:\neim_ByteImage or eim_RGBByteImage required", signatureA);
  }
  return static_cast<const eim_RGBByteImage&>(imageA);
}

float grayAt(const eim_ByteImage& imageA, const ets_Float2DVec& posA) {
  float gray = 0;
  aroundPosition(imageA, posA, [&](auto... aroundA) { gray = blend(aroundA...); });
  return gray;
}

ets_Float3DVec colorAt(const eim_RGBByteImage& imageA, const ets_Float2DVec& posA) {
  ets_Float3DVec color;
  aroundPosition(
      imageA, posA,
      [&](const ebs_RGBByte& a, const ebs_RGBByte& b, const ebs_RGBByte& c, const ebs_RGBByte& d, float fx, float fy) {
        color = {blend(a.rE, b.rE, c.rE, d.rE, fx, fy), blend(a.gE, b.gE, c.gE, d.gE, fx, fy),
                 blend(a.bE, b.bE, c.bE, d.bE, fx, fy)};
      });
  return color;
}

}  // namespace

ets_Float3DVec vtp_rgbVec(const eim_Image& imageA, const ets_Float2DVec& posA) {
  if (const eim_ByteImage* const gray = asGray(imageA)) {
    const float value = grayAt(*gray, posA);
    return {value, value, value};
  }
  return colorAt(asColor(imageA, "uint32 vtp_rgbVec( const eim_Image& imageA, const ets_Float2DVec& posA )"), posA);
}

float vtp_floatPixel(const eim_Image& imageA, const ets_Float2DVec& posA) {
  if (const eim_ByteImage* const gray = asGray(imageA)) return grayAt(*gray, posA);
  const ets_Float3DVec color =
      colorAt(asColor(imageA, "float vtp_floatPixel( const eim_Image& imageA, const ets_Float2DVec& posA )"), posA);
  return (color.x + color.y + color.z) * 0.33333f;
}
