#pragma once

#include <stdint.h>

// The font of EIA-608 captions by character code, drawn by make_caption_font while the library is built: 12 rows of 10
// pixels, row by row, the first pixel in the lowest bit.
extern const uint8_t font_codes[256][15];
