#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/Image.h"
#include "mathematics/ets/Maps.h"

// An operation that makes an image of an image.
class eim_ImageTrafo : public ebs_Object {
  ebs_ABSTRACT_CLASS(eim_ImageTrafo);

  // Whether it makes images of the second class of those of the first.
  virtual bool supports(const ebs_ClassId&, const ebs_ClassId&) const { return false; }
  // Returns the result, dstA. Throws for images that it does not support.
  virtual eim_Image& transform(const eim_Image& srcA, eim_Image& dstA) const = 0;
  // A new image of the same class.
  ebs_ObjectRef transform(const eim_Image& srcA) const {
    ebs_ObjectRef result(srcA.classId());
    transform(srcA, result.object<eim_Image>());
    return result;
  }
};

// ets_FloatVec map(const eim_Image& imageA) const: an image to a feature vector.
class eim_ImageVecMap : public ets_Map<eim_ImageVecMap, ets_FloatVec, const eim_Image&> {
  ebs_ABSTRACT_CLASS(eim_ImageVecMap);
};
