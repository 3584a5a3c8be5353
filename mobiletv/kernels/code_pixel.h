#pragma once

#include "mobiletv/base/pixel_format.h"
#include "mobiletv/codegen/code_arm.h"

// Sequences on single pixels, for generators that draw and convert.

// A pixel of 1 to 4 bytes, lowest byte first. Before ARMv6 pixels of 2 and 4 bytes lie at multiples of their size.
void code_load_pixel(code_reg d, code_reg base, int offset, int bytes);
void code_store_pixel(code_reg s, code_reg base, int offset, int bytes);

// d = the pixel s in another layout: the upper bits of each component, without rounding; other bits are 0.
void code_rgb_convert(code_reg d, code_reg s, const RgbInfo& to, const RgbInfo& from);

// The same for constants.
uint32_t rgb_convert(uint32_t pixel, const RgbInfo& to, const RgbInfo& from);
