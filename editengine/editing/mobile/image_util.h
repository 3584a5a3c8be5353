#pragma once

#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

// The size at which an image fits a box, never enlarged; a side of 0 doesn't limit. False when a side of the image or
// of the result is 0; the latter is logged.
bool ComputeThumbnailSize(int width, int height, int max_width, int max_height, int* new_width, int* new_height);

// Scales an 8-bit image bilinearly to the size of another one; the layouts may differ. False when that fails, which is
// logged.
bool ResizeBilinear(const buffer_t& source, buffer_t* destination);

// Copies an image of 1 (grey), 3 or 4 channels into a chunky one with red, green, blue and alpha and no gaps between
// its rows, as textures and Java bitmaps need it. False when that fails, which is logged.
bool PackedChunkyRGBAPixelBytesFromPixelBytes(const buffer_t& source, PixelBytes* rgba);

}  // namespace lumora_editing_mobile
