#pragma once

#include "util/buffer.h"

// Draws a mask of a picture's size: 0 inside each face box, rising to 255 at a tenth of the picture's size from the
// nearest one. Each of the `num_faces` rows holds left, top, right and bottom as float32 fractions of the size.
//
// The mask has 8 bits. Returns 0 or the status of a reported error.
int pop_face_protection_mask(int width, int height, buffer_t* face_bounding_boxes, int num_faces, buffer_t* mask);
