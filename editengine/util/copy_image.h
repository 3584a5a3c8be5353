#pragma once

#include "util/buffer.h"

// Copies an 8-bit image into another of any layout, by coordinates. What lies outside the source becomes 255, a missing
// fourth channel for example. True when every pixel of the destination has been written; false, for example, when an
// image is empty or has no pixels. A stride of 0 counts as 1, and so does an extent of 0 in the dimensions beyond x and
// y.
bool CopyUint8Buffer(const buffer_t& source, const buffer_t& destination);

// The pipeline behind it, for descriptors with all four dimensions.
int copy_image_uint8_filter(buffer_t* copy_input, buffer_t* copy_output);
