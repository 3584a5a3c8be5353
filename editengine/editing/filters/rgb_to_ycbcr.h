#pragma once

#include "util/buffer.h"

// Converts the first three planes of an 8-bit planar image from RGB to full-range YCbCr. The output, three planes, says
// which rows and columns. Grey comes out with Cb and Cr of 127 below level 128 and of 128 from there on. Returns 0 or
// the status of a reported error.
int rgb_to_ycbcr(buffer_t* input, buffer_t* f1);
