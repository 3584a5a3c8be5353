#pragma once

#include "mathematics/ets/PointMats.h"

// A pinhole camera, alone or as one of a stereo pair. It looks along -z; the image's y axis points down.
class eim_Camera : public ebs_Object {
  ebs_CLASS(eim_Camera);

  // For images of 320 x 240 pixels and a visual angle of 28.8 degrees.
  eim_Camera();

  void fields(ebs_Fields& fieldsA) override;

  // The angle is the horizontal one, in radians; throws when it is 0.
  void computeProjectionMatrix(double widthA, double heightA, double angleA);

  ets_Double3DMat projectionMatrixE;
  double baseWidthE = 0.08;  // of the stereo pair
  double vergenceAngleE = 0;

 protected:
  // Whether all values are almost equal.
  bool equals(const ebs_Object& objectA) const override;
};
