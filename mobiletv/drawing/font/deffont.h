#pragma once

#include <stdint.h>

// The font of the user interface in the format of Font2, drawn by make_font while the library is built.
extern const uint8_t deffont_data[];
extern const int deffont_size;
