#include "images/eim/RGBByteImage.h"

#include "images/eim/ByteImage.h"
#include "images/eim/Pictures.h"
#include "images/eim/SegmLCByteImage.h"

const eim_CopyTexts eim_RGBByteImage::kCopyTexts = {
    .cutFromItself = "eim_RGBByteImage::copy( const eim_Image&, const ets_IntRect& ): ", .pasteIntoItself = nullptr};

eim_Image& eim_RGBByteImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  if (const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA)) {
    size(colors->width(), colors->height());
    for (int32 y = 0; y < height(); ++y) {
      const uint8* const luminance = colors->yImage().row(y);
      const ebs_UVByte* const chrominance = colors->uvRow(y);
      for (int32 x = 0; x < width(); ++x) {
        row(y)[x] = eim_color(luminance[x], chrominance[(x + colors->uvOffset().x) >> colors->log2SizeRatio()]);
      }
    }
  } else if (!takePixels<eim_RGBByteImage, eim_ByteImage>(imageA)) {
    throw ert_Error(
        "eim_Image& eim_RGBByteImage::operator=( const eim_Image& imageA ): attempt to copy an unhandled type");
  }
  return *this;
}

eim_RGBByteImage& eim_RGBByteImage::operator=(const egr_Bitmap& bitmapA) {
  eim_importBitmap(bitmapA, *this);
  return *this;
}

egr_Bitmap& eim_RGBByteImage::convertTo(egr_Bitmap& bitmapA) const {
  const egr_PixelType type = bitmapA.pixelType();
  return eim_exportBitmap(*this, bitmapA, [type](const ebs_RGBByte& pixel) -> uint32 {
    if (type == egr_BIT_MASK) {
      throw ert_NotImplementedError(
          "egr_Bitmap& eim_RGBByteImage::convertTo( egr_Bitmap& bitmapA ) const: export of image to pixeltype '%s' is "
          "not implemented",
          egr_string(type).c_str());
    }
    return type == egr_BYTE_GRAY ? eim_luminance(pixel) : egr_compose(type, pixel.rE, pixel.gE, pixel.bE, 0);
  });
}

bool eim_RGBByteImage::convertFrom(const ebs_Object& objectA) {
  const auto* const bitmap = dynamic_cast<const egr_BitmapObj*>(&objectA);
  if (!bitmap) return convertStored(objectA);
  *this = static_cast<const egr_Bitmap&>(*bitmap);
  return true;
}

eim_Image& eim_RGBByteImage::operator+=(const eim_Image& imageA) {
  return combine<eim_RGBByteImage>(
      imageA, "+=", "attempt to add an unhandled type", [](const ebs_RGBByte& aA, const ebs_RGBByte& bA) {
        return eim_perChannel([](uint8 a, uint8 b) { return ebs_clampToByte(a + b); }, aA, bA);
      });
}

eim_Image& eim_RGBByteImage::operator-=(const eim_Image& imageA) {
  return combine<eim_RGBByteImage>(
      imageA, "-=", "attempt to subtract an unhandled type", [](const ebs_RGBByte& aA, const ebs_RGBByte& bA) {
        return eim_perChannel([](uint8 a, uint8 b) { return ebs_clampToByte(a - b); }, aA, bA);
      });
}

void eim_RGBByteImage::paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (dynamic_cast<const eim_SegmLCByteImage*>(&imageA)) {
    return paste(xA, yA, eim_RGBByteImage(imageA), sectionA);
  }
  if (!pastePixels<eim_RGBByteImage, eim_ByteImage>(xA, yA, imageA, sectionA)) {
    throw ert_Error("eim_RGBByteImage::copy( const eim_Image&, const ets_IntRect& ): source image type unknown");
  }
}

ets_IntRect eim_RGBByteImage::resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA,
                                       int32 heightA) {
  if (!dynamic_cast<const eim_RGBByteImage*>(&imageA)) {
    throw ert_Error(
        "eim_RGBByteImage::rescale( const eim_Image&, const ets_IntRect&, int32, int32 ): only color image types are "
        "supported");
  }
  if (!sectionA.isEmpty()) return eim_rescale(imageA, sectionA, widthA, heightA, *this);
  size(0, 0);
  return sectionA;
}

void eim_RGBByteImage::warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA) {
  eim_warpPicture<eim_ByteImage>(imageA, altA, widthA, heightA, *this);
}

void eim_RGBByteImage::draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  eim_drawPicture(*this, graphicsA, xA, yA);
}

void eim_RGBByteImage::drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
                                  int32 heightA) const {
  eim_drawScaled(*this, graphicsA, xA, yA, widthA, heightA);
}

void eim_RGBByteImage::fields(ebs_Fields& fieldsA) {
  if (eim_pictureFields(fieldsA, *this, egr_LONG_RGB, esm_IO_PPM)) return;
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  pixelFields(fieldsA);
}
