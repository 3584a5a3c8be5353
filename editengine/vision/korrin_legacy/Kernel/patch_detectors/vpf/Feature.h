#pragma once

#include "foundation/ebs/Arrays.h"

class egp_SpatialGraph;
class vlf_Patch;

// A stored patch with its statistics, on which features are trained and tested.
class vpf_Sample : public ebs_Object {
  ebs_CLASS(vpf_Sample);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ByteArr dataE;  // row by row, as many pixels as the feature's patch has
  float avgE = 0;     // mean grey value
  float invDevE = 0;  // 1 / standard deviation

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// A trained classifier that scores a patch of grey pixels. Each class has its own scale of activities; from 0 on, the
// patch shows the feature's object. Features serve scanners in one of two forms, and throw "function is not ..." for
// the other: on the pixels, or on their integral image (patch_detectors/vlf/Patch.h), which is faster.
class vpf_Feature : public ebs_Object {
  ebs_ABSTRACT_CLASS(vpf_Feature);

  vpf_Feature() = default;
  vpf_Feature(const vpf_Feature&) = default;

  virtual int32 patchWidth() const = 0;
  virtual int32 patchHeight() const = 0;
  // The landmarks of what it finds, in pixels of the patch. Throws when there are none.
  virtual bool hasGraph() const { return false; }
  virtual const egp_SpatialGraph& graph() const;
  // Whether it finds turned objects by itself.
  virtual bool handlesRoll() const { return false; }

  // iPatchA is the integral image's element at the patch's upper left corner, iWidthA the length of its rows. invDevA
  // is 1 / the standard deviation of the patch's pixels, 0 for a flat patch.
  virtual float activity(const int32* iPatchA, int32 iWidthA, float invDevA) const;
  // patchA is the patch's upper left pixel in an image with rows of imageWidthA bytes, avgA the mean of its pixels.
  virtual float activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const = 0;
  // The same for callers that do not know the patch's mean and deviation.
  float activity(const uint8* patchA, int32 imageWidthA) const;
  float activity(const vpf_Sample& sampleA) const;
  // The activity in a window of a picture with integral images; -1, without a look, for one without contrast.
  float activity(const vlf_Patch& windowA, float minVarA) const;

  // Change the feature so that it scores equally changed patches as it did the old ones.
  virtual void rotateRight90();
  virtual void rotateLeft90();
  virtual void mirrorX();  // left to right
  virtual void mirrorY();  // top to bottom

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// 1 / the standard deviation of the window's pixels, for windows with contrast: their variance, times the square of
// their number, is above minVarA. For the others 0.
float vpf_inverseDeviation(const vlf_Patch& windowA, float minVarA);
