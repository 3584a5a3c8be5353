#pragma once

#include "util/buffer.h"

// Scales an 8-bit image bilinearly; the corner pixels of both images coincide. The layouts may differ. Channels that
// the source doesn't have become 255.
//
// The sizes are those of the whole images. The output may be a window of the whole result, and the input need only hold
// what the window shows. `dst_channels` is not used: the output has the channels of its descriptor. Returns 0 or the
// status of a reported error.
int resize_image_bilinear(buffer_t* input, int src_width, int src_height, int src_channels, int dst_width,
                          int dst_height, int dst_channels, buffer_t* resize_image_bilinear_output);
