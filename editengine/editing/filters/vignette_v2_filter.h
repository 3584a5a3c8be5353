#pragma once

#include "util/buffer.h"

// Darkens a photo and takes the colour out of it with growing distance from a centre, given in fractions of the input's
// size. `diameter` is that of the clear disc in the middle, in halves of the input's diagonal, from 0.2 to 2.
//
// Both images are planar, 8 bits and don't overlap; the result has three planes. Returns 0 or the status of a reported
// error.
int vignette_v2_filter(buffer_t* input, float center_x, float center_y, float diameter, buffer_t* f1);

// That diameter for a vignette of this strength, -1 to 1: the stronger, the smaller.
float VignetteDiameter(float strength);

// How far the light falls off around the clear disc, as a multiple of the disc's radius.
float VignetteFalloff(float diameter);
