#pragma once

#include "util/buffer.h"

namespace lumora_editing_filters {

// Turns a planar 8-bit photo clockwise and crops it, in one pass. The turned photo lies in the middle of a frame of
// `post_rotate_width` x `post_rotate_height` pixels; the result is the part of the frame that begins at the crop's left
// and top and fills the output. Angles are in degrees, the first one rounded to quarter turns. Without straightening
// the pixels are copied exactly, and the frame is the photo.
//
// The output must not overlap the input. False when that fails, which is logged.
bool ApplyTransform(buffer_t* input, int input_width, int input_height, float post_rotate_width,
                    float post_rotate_height, float rotation_degrees, float straighten_degrees,
                    int post_rotate_crop_left, int post_rotate_crop_top, buffer_t* output);

// The map from the result back to the photo: a matrix of 3 x 3 numbers, row by row, for column vectors (x, y, 1).
void ComputeInverseStraightenTransform(int input_width, int input_height, float post_rotate_width,
                                       float post_rotate_height, float rotation_degrees, float straighten_degrees,
                                       int post_rotate_crop_left, int post_rotate_crop_top, float* inverse);

// Makes a matrix of 3 x 3 numbers affine.
void SetAffineBottomRow(float* matrix);

// The quarter turns, 0 to 3, nearest to an angle.
int QuarterTurns(float degrees);

}  // namespace lumora_editing_filters
