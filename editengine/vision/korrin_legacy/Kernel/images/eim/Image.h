#pragma once

#include "images/eim/ImageTypes.h"
#include "mathematics/ets/Alt.h"
#include "mathematics/ets/Rects.h"

class egr_Bitmap;
class egr_Graphics;

// What the kernel's images have in common, whatever their pixels: detectors, trackers and feature extractors take an
// eim_Image. x grows to the right, y downwards. Operations that a class does not have throw an ert_NotImplementedError;
// what an operation does with images of other kinds stands with each class.
class eim_Image : public ebs_Object {
  ebs_CLASS(eim_Image);

  eim_Image() = default;
  eim_Image(const eim_Image&) = default;

  // Takes over another image, converted to this one's kind of pixels.
  virtual eim_Image& operator=(const eim_Image&) { return *this; }

  // With an equally large image, pixel by pixel.
  virtual eim_Image& operator+=(const eim_Image& imageA);
  virtual eim_Image& operator-=(const eim_Image& imageA);
  virtual eim_Image& operator*=(const eim_Image& imageA);

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;
  ets_IntRect rect() const { return {0, 0, width(), height()}; }
  virtual eim_ImageType imageType() const = 0;
  // Of pyramids 256, of stereo pairs 512.
  virtual int32 containerType() const { return 0; }

  // The number of pixels.
  virtual int32 size() const = 0;
  // The pixels may then be anything. Their block is kept when it suffices, unless exactSize asks for a fitting one.
  virtual void size(int32 widthA, int32 heightA) = 0;
  virtual int32 allocatedSize() const = 0;
  virtual bool ownsData() const = 0;
  virtual bool exactSize() const = 0;
  virtual void exactSize(bool exactSizeA) = 0;

  // Becomes the section of another image. Where the section leaves that image, its nearest pixels repeat.
  using ebs_Object::copy;
  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) { cut(imageA, sectionA); }
  // Pastes another image, or a section of it, with its upper left corner at a position. What lies outside is left out.
  void copy(int32 xA, int32 yA, const eim_Image& imageA) { paste(xA, yA, imageA, imageA.rect()); }
  void copy(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA) {
    paste(xA, yA, imageA, sectionA);
  }
  void copy(const ets_Int2DVec& posA, const eim_Image& imageA) { copy(posA.x, posA.y, imageA); }
  void copy(const ets_Int2DVec& posA, const eim_Image& imageA, const ets_IntRect& sectionA) {
    paste(posA.x, posA.y, imageA, sectionA);
  }

  // Becomes another image, or a section of it, scaled to a size: first by halving, as long as it is at least twice as
  // large, then by interpolation. Returns the part that the result shows; halving drops odd columns and rows.
  ets_IntRect rescale(const eim_Image& imageA, int32 widthA, int32 heightA) {
    return resample(imageA, imageA.rect(), widthA, heightA);
  }
  ets_IntRect rescale(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA, int32 heightA) {
    return resample(imageA, sectionA, widthA, heightA);
  }

  // Becomes another image, turned about a point by an angle in radians. The image repeats beyond its sides.
  void rotate(const eim_Image& imageA, float angleA, int32 centerXA, int32 centerYA) {
    turn(imageA, angleA, centerXA, centerYA);
  }
  void rotate(const eim_Image& imageA, float angleA, const ets_Int2DVec& centerA) {
    turn(imageA, angleA, centerA.x, centerA.y);
  }

  // Becomes the picture, of the given size, of another image under a transform from its points to those of this image.
  // Outside it, its nearest pixels repeat.
  virtual void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA, int32 heightA);

  virtual void mirrorX();  // left to right
  virtual void mirrorY();  // top to bottom

  // Fills a bitmap, which keeps its pixel type and gets this image's size.
  virtual egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const;

  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const { draw(graphicsA, xA, yA); }
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& posA) const { draw(graphicsA, posA.x, posA.y); }
  // Scaled to a size.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const {
    drawScaled(graphicsA, xA, yA, widthA, heightA);
  }
  void paint(const egr_Graphics& graphicsA, const ets_IntRect& rectA) const {
    drawScaled(graphicsA, rectA.vecMin.x, rectA.vecMin.y, rectA.width(), rectA.height());
  }

 protected:
  // An image of any other class, through the assignment above.
  bool convertFrom(const ebs_Object& objectA) override;
  // For the classes that also take pre-images: either, or it throws.
  bool convertStored(const ebs_Object& objectA);

  // What the overloads above come to.
  virtual void cut(const eim_Image& imageA, const ets_IntRect& sectionA);
  virtual void paste(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA);
  virtual ets_IntRect resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA, int32 heightA);
  virtual void turn(const eim_Image& imageA, float angleA, int32 centerXA, int32 centerYA);
  virtual void draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  virtual void drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const;
};

// The rectangle that relA describes in units of rectA's width and height.
ets_IntRect eim_relativeRect(const ets_IntRect& rectA, const ets_FloatRect& relA);
ets_FloatRect eim_relativeRect(const ets_FloatRect& rectA, const ets_FloatRect& relA);
