#pragma once

#include "editing/mobile/face_util.h"
#include "util/buffer.h"

namespace lumora_editing_mobile {

// Proposes a vignette for an RGB photo: centred on its large faces, faint without any, none when the photo's corners
// are already much darker or much brighter than the faces. The faces know the size of the image that they refer to. The
// results are as in PipelineParams. False when the photo is too narrow, which is logged; the results are then
// those of no vignette.
bool EstimateVignetteParams(const buffer_t& image, const CompactFaceList& faces, float* center_x, float* center_y,
                            float* strength);

// How much brighter the surroundings of a point, in fractions of the image, are than the four corners: -1 to 1.
bool ComputeVignetteScore(const buffer_t& image, float center_x, float center_y, float* score);

}  // namespace lumora_editing_mobile
