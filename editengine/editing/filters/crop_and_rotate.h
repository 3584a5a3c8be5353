#pragma once

#include "util/buffer.h"

// Copies a crop out of a planar 8-bit photo that is turned clockwise by 0, 90, 180 or 270 degrees; any other angle
// counts as 0. The crop's left and top are pixels of the turned photo. Beyond the photo its edge pixels go on, and
// beyond its last channel that channel.
//
// The result must not overlap the input. Returns 0 or the status of a reported error.
int crop_and_rotate_uint8_planar(buffer_t* input_crop_and_rotate, int input_width, int input_height,
                                 int post_rotate_crop_left, int post_rotate_crop_top, float rotation_angle,
                                 buffer_t* crop_and_rotate_result);
