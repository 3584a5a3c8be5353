#pragma once

#include "util/buffer.h"

// Adds local contrast to a photo. `pop_and_face_mask` has four planes: three with the detail of each colour channel,
// 128 meaning none, and one that says how far a pixel is free of faces, from 0 to 255. Free pixels receive `strength`
// times the detail, faces `max_face_strength` times, but never more than free pixels. Both strengths are from 0 to 2.
//
// All images are planar, 8 bits and don't overlap; the result has three planes and no more rows and columns than the
// input. Returns 0 or the status of a reported error.
int pop_blender(buffer_t* input, buffer_t* pop_and_face_mask, float max_face_strength, float strength,
                buffer_t* result);
