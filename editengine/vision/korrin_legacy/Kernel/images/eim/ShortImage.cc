#include "images/eim/ShortImage.h"

#include "images/eim/ComplexImage.h"
#include "images/eim/FloatImage.h"
#include "images/eim/Pictures.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"

namespace {

constexpr char kPaste[] =
    "void eim_ShortImage::copy( int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA ): ";

// Carries the values from min to max to those from -32767 to 32767.
struct Spread {
  Spread(float minA, float maxA) : center((minA + maxA) / 2), scale(65534 / (maxA - minA)) {}

  float value(float valueA) const { return scale * (valueA - center); }
  int16 cut(float valueA) const { return eim_toPixel<int16>(value(valueA)); }
  int16 rounded(float valueA) const { return eim_toPixel<int16>(std::floor(value(valueA) + 0.5f)); }

  float center;
  float scale;
};

}  // namespace

const eim_CopyTexts eim_ShortImage::kCopyTexts = {
    .cutFromItself = "eim_ShortImage::copy( const eim_Image&, const ets_IntRect& ): ",
    .pasteIntoItself = kPaste,
    .outside = kPaste,
    .outsideWarns = true};

eim_Image& eim_ShortImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA);
  if (!takePixels<eim_ByteImage, eim_ShortImage, eim_IntImage, eim_FloatImage, eim_ComplexImage, eim_RGBByteImage>(
          colors ? colors->yImage() : imageA)) {
    throw ert_Error("eim_Image& eim_ShortImage::operator=( const eim_Image& imageA ): attempt to copy an unknown type");
  }
  return *this;
}

void eim_ShortImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (!pastePixels<eim_FloatImage, eim_ShortImage, eim_ByteImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("%ssource image type unknown", kPaste);
  }
}

eim_ShortImage& eim_ShortImage::import(const eim_Image& imageA, ebs_CmplConvType typeA, float minA, float maxA) {
  constexpr char kSignature[] =
      "eim_ShortImage& eim_ShortImage::import( const eim_Image& imageA, ebs_CmplConvType typeA, float minA, float maxA "
      ")";
  const Spread spread(minA, maxA);
  const bool isComplex = dynamic_cast<const eim_ComplexImage*>(&imageA);
  if (!eim_isPart(typeA)) throw ert_Error("%s: wrong conversion type", kSignature);
  if (!eim_takePart(imageA, typeA, *this,
                    [&](float value) { return isComplex ? spread.cut(value) : spread.rounded(value); })) {
    throw ert_Error("%s: only complex valued images allowed", kSignature);
  }
  return *this;
}

eim_ShortImage& eim_ShortImage::import(const eim_RGBByteImage& imageA, int32 channelA, float minA, float maxA) {
  const Spread spread(minA, maxA);
  size(imageA.width(), imageA.height());
  std::transform(imageA.begin(), imageA.end(), begin(),
                 [&](const ebs_RGBByte& pixel) { return spread.rounded(eim_channel(pixel, channelA)); });
  return *this;
}

eim_ShortImage& eim_ShortImage::import(const eim_SegmLCByteImage& imageA, float minA, float maxA) {
  const Spread spread(minA, maxA);
  size(imageA.width(), imageA.height());
  std::transform(imageA.yImage().begin(), imageA.yImage().end(), begin(),
                 [&](uint8 pixel) { return spread.rounded(pixel); });
  return *this;
}

void eim_ShortImage::draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  if (size() > 0) eim_ByteImage().import(*this, ebs_REAL, 0, 255).paint(graphicsA, xA, yA);
}

void eim_ShortImage::drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const {
  eim_drawScaled(*this, graphicsA, xA, yA, widthA, heightA);
}

void eim_ShortImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  pixelFields(fieldsA, " ", " \n");
}
