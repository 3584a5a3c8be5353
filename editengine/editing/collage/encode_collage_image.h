#pragma once

#include <stdint.h>

#include <string>

namespace lumora_editing_collage {

// The JPEG file of a collage, which says in its XMP packet what it is. The pixels are red, green, blue and alpha, row
// after row without gaps. False, with the reason in the log or on standard error and `output` unchanged, when the
// packet or the file cannot be made.
bool EncodeCollageImage(const uint8_t* pixels, int width, int height, std::string* output);

}  // namespace lumora_editing_collage
