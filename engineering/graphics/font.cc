#include "engineering/graphics/font.h"

#include <string.h>

#include <vector>

namespace graphics {

// Made by font/make_font.cc.
extern const uint32_t font_code_points[];
extern const uint8_t font_runs[];

namespace {

constexpr int kAsciiPixels = kAsciiWidth * kGlyphHeight;
constexpr int kWidePixels = kWideWidth * kGlyphHeight;

std::vector<uint8_t> pixels;  // of all glyphs, one after the other

}  // namespace

void font_init() {
  if (!pixels.empty()) return;
  pixels.reserve(kAsciiGlyphs * kAsciiPixels + (kGlyphs - kAsciiGlyphs) * kWidePixels);
  for (const uint8_t* run = font_runs; *run; ++run) pixels.insert(pixels.end(), *run & 127, *run & 128 ? 255 : 0);
}

Glyph font_glyph(int index) {
  if (index < kAsciiGlyphs) return {kAsciiWidth, kGlyphHeight, &pixels[index * kAsciiPixels]};
  return {kWideWidth, kGlyphHeight, &pixels[kAsciiGlyphs * kAsciiPixels + (index - kAsciiGlyphs) * kWidePixels]};
}

uint32_t font_code_point(int index) { return font_code_points[index]; }

int font_glyph_index(const char* text) {
  uint32_t code_point;
  if (utf8_decode(&code_point, text, strlen(text)) <= 0) return 0;
  for (int index = 0; index < kGlyphs; ++index) {
    if (font_code_points[index] == code_point) return index;
  }
  return 0;
}

int utf8_decode(uint32_t* code_point, const char* text, size_t size) {
  if (size == 0) return 0;
  const auto byte = [text](int index) { return static_cast<uint8_t>(text[index]); };
  if (byte(0) < 0x80) {
    *code_point = byte(0);
    return 1;
  }
  int length = 2;  // a first byte has as many leading ones as the sequence has bytes
  while (length < 7 && byte(0) << length & 0x80) ++length;
  if (!(byte(0) & 0x40) || length == 7) return -1;
  uint32_t value = byte(0) & (0x7F >> length);
  for (int index = 1; index < length; ++index) {
    if (static_cast<size_t>(index) == size) return 0;
    if ((byte(index) & 0xC0) != 0x80) return -(index + 1);
    value = value << 6 | (byte(index) & 0x3F);
  }
  static constexpr uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000, 0x200000, 0x4000000};
  if (value < kSmallest[length]) return -length;
  *code_point = value;
  return length;
}

}  // namespace graphics
