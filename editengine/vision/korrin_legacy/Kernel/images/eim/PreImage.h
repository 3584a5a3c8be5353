#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/Image.h"

class eim_ByteImage;
class eim_RGBByteImage;
class eim_SegmLCByteImage;
class eim_UVByteImage;

// A stored, compact form of an image, such as a compressed one, that gives the image back in several classes. A derived
// class supplies the size, the two questions and the images to which it answers yes; the rest is made of these.
class eim_PreImage : public ebs_Object {
  ebs_ABSTRACT_CLASS(eim_PreImage);

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;

  virtual bool hasByteImage() const { return false; }
  virtual bool hasUVByteImage() const { return false; }
  // All throw when the pre-image lacks what they need.
  virtual void getByteImage(eim_ByteImage& imageA) const;
  virtual void getUVByteImage(eim_UVByteImage& imageA) const;
  virtual void getSegmLCByteImage(eim_SegmLCByteImage& imageA) const;
  virtual void getRGBByteImage(eim_RGBByteImage& imageA) const;
  // Any of the four.
  virtual void getImage(eim_Image& imageA) const;

 protected:
  // == only asks whether the other object is a pre-image.
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Makes pre-images of one class.
class eim_PreImageCreator : public ebs_Object {
  ebs_ABSTRACT_CLASS(eim_PreImageCreator);

  virtual const ebs_ClassId& preImageClassId() const = 0;
  virtual void createPreImage(const eim_Image& imageA, eim_PreImage& preImageA) const = 0;
  // From the picture in a file.
  virtual void createPreImage(const char* fileNameA, eim_PreImage& preImageA) const = 0;
  // New ones.
  ebs_ObjectRef createPreImage(const eim_Image& imageA) const;
  ebs_ObjectRef createPreImage(const char* fileNameA) const;

 protected:
  // == only asks whether the other object is such a creator.
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
