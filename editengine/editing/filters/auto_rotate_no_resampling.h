#pragma once

#include "util/buffer.h"

// Finds the angle by which a tilted photo should be turned clockwise to stand upright, in degrees: the one at which
// most strong edges become level or vertical. Finds tilts up to about 22 degrees, in steps of 0.1; 0 when the edges
// have no common direction. The photo is planar with 8 bits; every element of the float image `f28` receives the angle.
//
// Returns 0 or the status of a reported error.
int auto_rotate_no_resampling(buffer_t* input_image, buffer_t* f28);
