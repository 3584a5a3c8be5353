#pragma once

#include "images/egr/Bitmap.h"
#include "images/eim/Image.h"
#include "images/eim/Resample.h"

// What byte and colour images share as pictures: files, bitmaps and painting.

inline esm_IOType eim_ioType(ebs_Fields& fieldsA) {
  return fieldsA.reading() ? fieldsA.in().ioType() : fieldsA.out().ioType();
}

// On a stream of a picture file, the whole object is a bitmap; false on other streams. lastWrittenA is the last type of
// file that the class writes.
template <class Image>
bool eim_pictureFields(ebs_Fields& fieldsA, Image& imageA, egr_PixelType pixelTypeA, esm_IOType lastWrittenA) {
  const esm_IOType ioType = eim_ioType(fieldsA);
  if (ioType < esm_IO_TIFF || ioType > (fieldsA.reading() ? esm_IO_PPM : lastWrittenA)) return false;
  egr_Bitmap bitmap(pixelTypeA, 0, 0);
  if (fieldsA.writing()) {
    imageA.convertTo(bitmap).write(fieldsA.out());
  } else {
    bitmap.read(fieldsA.in());
    imageA = bitmap;
  }
  return true;
}

template <class Pixel>
void eim_importBitmap(const egr_Bitmap& bitmapA, eim_TmplImage<Pixel>& imageA) {
  imageA.size(bitmapA.width(), bitmapA.height());
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      ebs_RGBByte color;
      uint8 alpha;
      egr_decompose(bitmapA.pixelType(), bitmapA.pixel(x, y), color.rE, color.gE, color.bE, alpha);
      imageA.row(y)[x] = eim_toPixel<Pixel>(color);
    }
  }
}

// The bitmap gets the image's size and, for each pixel, what the function makes of it.
template <class Pixel, class Function>
egr_Bitmap& eim_exportBitmap(const eim_TmplImage<Pixel>& imageA, egr_Bitmap& bitmapA, Function functionA) {
  if (bitmapA.width() != imageA.width() || bitmapA.height() != imageA.height()) {
    bitmapA.create(bitmapA.pixelType(), imageA.width(), imageA.height(), bitmapA.alignmentExponent());
  }
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) bitmapA.setPixel(x, y, functionA(imageA.row(y)[x]));
  }
  return bitmapA;
}

// Paints any image that converts to bitmaps.
void eim_drawPicture(const eim_Image& imageA, const egr_Graphics& graphicsA, int32 xA, int32 yA);

template <class Image>
void eim_drawScaled(const Image& imageA, const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
                    int32 heightA) {
  if (imageA.size() == 0) return;
  Image scaled;
  scaled.rescale(imageA, widthA, heightA);
  scaled.paint(graphicsA, xA, yA);
}

// The target becomes the warped picture of another image of its class, or of the class Other converted to it.
template <class Other, class Image>
void eim_warpPicture(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA, Image& targetA) {
  const Image* const source = dynamic_cast<const Image*>(&imageA);
  if (source && source != &targetA) return eim_warp(*source, altA.inverse(), widthA, heightA, targetA);
  if (!source && !dynamic_cast<const Other*>(&imageA)) {
    throw ert_Error("warp: only eim_RGBByteImage or eim_ByteImage allowed as first argument");
  }
  eim_warp(Image(imageA), altA.inverse(), widthA, heightA, targetA);
}
