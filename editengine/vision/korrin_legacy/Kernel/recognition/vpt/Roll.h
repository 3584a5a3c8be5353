#pragma once

#include "tracking/vde/Pose.h"

// The size of a cut-out with the sides of the picture that holds a face which is turned in the image plane.
inline ets_Float2DVec vpt_turnedSize(const ets_Float3DMat& poseMatA, float widthA, float heightA) {
  const float roll = vde_poseVec(poseMatA, vde_ROLL_TILT_PAN).z * 3.1415927f / 180;
  const float sin2 = std::sin(roll) * std::sin(roll), cos2 = std::cos(roll) * std::cos(roll);
  return {sin2 * heightA + cos2 * widthA, cos2 * heightA + sin2 * widthA};
}
