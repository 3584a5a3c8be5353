#pragma once

#include <stddef.h>
#include <stdint.h>

// The bitmap font: ASCII 32 to 126 in cells of 18 x 35 pixels, then the characters of GB 2312 in their order in cells
// of 29 x 35.
namespace graphics {

constexpr int kAsciiGlyphs = 95;
constexpr int kGlyphs = kAsciiGlyphs + 682 + 6763;
constexpr int kAsciiWidth = 18;
constexpr int kWideWidth = 29;
constexpr int kGlyphHeight = 35;
constexpr int kAscent = kGlyphHeight - 2;  // from the top of a cell to the baseline

struct Glyph {
  int width;
  int height;
  const uint8_t* alpha;  // width x height, 0 or 255
};

// Unpacks the glyphs, once; the others need it first.
void font_init();
Glyph font_glyph(int index);
uint32_t font_code_point(int index);

// The glyph of the first character of the text, or 0, the space, when the font lacks it.
int font_glyph_index(const char* text);

// Decodes the first character of `size` bytes of UTF-8 (RFC 2279: up to six bytes, surrogates allowed). The bytes used;
// 0 when the character goes on behind the end; minus the bytes looked at when they are not valid.
int utf8_decode(uint32_t* code_point, const char* text, size_t size);

}  // namespace graphics
