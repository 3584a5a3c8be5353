#pragma once

#include <cmath>
#include <map>

#include "base/saturating_int.h"
#include "editing/filters/compact_face_params.pb.h"
#include "util/geometry.h"

namespace lumora_editing_mobile {

// To the nearest whole pixel.
inline int Round(float pixels) { return SaturatingInt(std::round(pixels)); }

// A face box that doesn't depend on how the detector framed the face: fits a model of the mean face to the landmarks,
// given by their ids in pixels of the image, and puts the box around its centre. The margins count in units of the
// fitted scale, in which the eyes are one apart. The box may reach beyond the image.
//
// False, with the box unchanged, when the landmarks say too little: fewer than three of those in the model, or all
// about in one plane of it.
bool FitFaceBoxToLandmarks(const std::map<int, Point2f>& landmarks, float up, float down, float left, float right,
                           lumora_editing_core::CompactFaceParams::BoundingBox* box);

}  // namespace lumora_editing_mobile
