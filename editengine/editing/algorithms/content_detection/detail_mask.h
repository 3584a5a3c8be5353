#pragma once

#include <stdint.h>

#include <vector>

#include "util/pixel_bytes.h"

namespace lumora_editing_content_detection {

// How much fine structure each block of 4 x 4 pixels of an RGB image holds, as levels up to 255, row by row. The levels
// are added to those that the mask holds already; an empty one starts at 0. False when that fails, which is logged.
bool ComputeDetailMask(const PixelBytes& image, std::vector<uint8_t>* mask);

// The same into an image that is at most a quarter as wide and high as the photo.
bool AccumulateDetailMask(const buffer_t& image, const buffer_t& mask);

}  // namespace lumora_editing_content_detection
