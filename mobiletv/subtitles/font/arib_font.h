#pragma once

#include <stdint.h>

// The font of Japanese captions in the format of Font2, drawn by make_arib_font while the library is built.
extern const uint8_t arib_font_data[];
extern const int arib_font_size;
