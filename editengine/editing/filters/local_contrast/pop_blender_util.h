#pragma once

#include "util/pixel_bytes.h"

// The pop image: four planes from which pop_blender lifts the local contrast of a photo. Planes 0 to 2 hold the detail
// of each colour channel, 128 meaning none; plane 3 says how far a pixel is free of faces, from 0 to 255.
//
// The input has 8 bits and at least three planes or interleaved lines. Face boxes are rows of four floats (left, top,
// right, bottom, in fractions of the image's size); any other kind of buffer means that there are no faces. An output
// of the right size is filled as it is, any other gets its pixels anew.
//
// All functions return false after a failure, which they have logged; the output is then of no use. They keep nothing
// between calls and may run on any thread.

bool ComputePopAndFaceProtectionMask(const buffer_t& input, bool use_structure_mask, int remapping_offset_from_top,
                                     float strength, const buffer_t& face_bounding_boxes, PixelBytes* output);

// Its two steps: planes 0 to 2, and plane 3.
bool ComputePopOnly(const buffer_t& input, bool use_structure_mask, int remapping_offset_from_top, float strength,
                    PixelBytes* output);
bool ComputeFaceProtectionMaskOnly(const buffer_t& input, const buffer_t& face_bounding_boxes, PixelBytes* output);

// Views of the first three channels of an image, and of its fourth.
bool GetBufferRGBChannels(const buffer_t& buffer, buffer_t* view);
bool GetBufferAlphaChannel(const buffer_t& buffer, buffer_t* view);
