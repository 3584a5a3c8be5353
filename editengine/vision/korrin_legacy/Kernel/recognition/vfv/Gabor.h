#pragma once

#include "images/eim/ByteImage.h"
#include "recognition/vfv/CueModel.h"

// A Gabor filter: a wave under a Gaussian bell, which answers at one place of an image, in integers, with tables for
// both. The mean of the pixels under the bell does not count.
class vfv_Gabor : public ebs_Object {
  ebs_CLASS(vfv_Gabor);

  void fields(ebs_Fields& fieldsA) override;

  // The magnitude. The wave vector is in radians per pixel; sigma and the precision as vfv_CueInfo has them.
  float magnitude(const eim_ByteImage& imageA, const ets_Float2DVec& posA, const ets_Float2DVec& kA, float sigmaA,
                  double lnPrecisionA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// The rotation from a surface that faces the viewer to one with this normal.
ets_Float3DMat vfv_surfaceRotation(const ets_Float3DVec& surfaceA);

// Turns a surface back that lies more than so many degrees away from the viewer. The matrix carries a surface that
// faces him into the image.
void vfv_limitDepthAngle(ets_Float3DMat& matA, float maxDegreesA);

// The part of the matrix in the image plane.
ets_Float2DMat vfv_planeMat(const ets_Float3DMat& matA);

// The magnitudes of all waves of a place: the directions of the first level, then those of the next. The matrix carries
// the surface that faces the viewer into the image.
ets_FloatVec vfv_jet(const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const ets_Float2DVec& posA,
                     const ets_Float3DMat& matA, const char* signatureA);
