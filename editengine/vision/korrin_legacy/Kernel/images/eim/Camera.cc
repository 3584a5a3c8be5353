#include "images/eim/Camera.h"

eim_Camera::eim_Camera() { computeProjectionMatrix(320, 240, 0.5026548245743669); }

void eim_Camera::computeProjectionMatrix(double widthA, double heightA, double angleA) {
  if (angleA == 0) {
    throw ert_RangeError(
        "void eim_Camera::computeProjectionMatrix( double, double, double ): horizontal visual angle is zero");
  }
  const double focalLength = widthA / (2 * std::tan(angleA / 2));
  projectionMatrixE = {{{focalLength, 0, -widthA / 2}, {0, -focalLength, -heightA / 2}, {0, 0, -1}}};
}

bool eim_Camera::equals(const ebs_Object& objectA) const {
  const auto* const camera = dynamic_cast<const eim_Camera*>(&objectA);
  return camera && projectionMatrixE == camera->projectionMatrixE && ebs_almostEqual(baseWidthE, camera->baseWidthE) &&
         ebs_almostEqual(vergenceAngleE, camera->vergenceAngleE);
}

void eim_Camera::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("projection matrix:\n", projectionMatrixE);
  fieldsA("base width = ", baseWidthE);
  fieldsA("vergence angle = ", vergenceAngleE);
}
