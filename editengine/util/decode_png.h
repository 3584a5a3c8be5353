#pragma once

#include <stdint.h>

#include <string>
#include <vector>

namespace lumora_editing_mobile {

// Decodes a PNG file held in memory: four bytes for each pixel (red, green, blue and alpha, which is not multiplied
// in), row after row without gaps. 16-bit samples keep their high byte. Gives width and height 0 and no bytes, with a
// line in the log, when the file is damaged or has a side above 8192.
void DecodePng(const std::string& png_bytes, int* width, int* height, std::vector<uint8_t>* rgba);

}  // namespace lumora_editing_mobile
