#include "engineering/graphics/testing/screen_text.h"

#include <string_view>
#include <unordered_map>

#include "engineering/graphics/font.h"

namespace graphics {
namespace {

std::string_view Pixels(const Glyph& glyph) {
  return {reinterpret_cast<const char*>(glyph.alpha), static_cast<size_t>(glyph.width * glyph.height)};
}

// The code point of the glyph that fills the cell, or 0.
uint32_t CodePointAt(const platform::Picture& picture, int left, int top, int width) {
  static const auto* glyphs = [] {
    font_init();
    auto* made = new std::unordered_map<std::string_view, int>;
    for (int index = 0; index < kGlyphs; ++index) made->emplace(Pixels(font_glyph(index)), index);
    return made;
  }();
  if (left + width > picture.width || top < 0 || top + kGlyphHeight > picture.height) return 0;
  std::string cell;
  for (int y = top; y < top + kGlyphHeight; ++y) {
    for (int x = left; x < left + width; ++x) {
      cell.push_back(picture.At(x, y) == picture.At(left, top) ? '\0' : '\xFF');
    }
  }
  const auto found = glyphs->find(cell);
  return found == glyphs->end() ? 0 : font_code_point(found->second);
}

// The font has no character beyond three bytes.
std::string Utf8(uint32_t code_point) {
  if (code_point < 0x80) return {static_cast<char>(code_point)};
  const char first = code_point < 0x800 ? 0xC0 | code_point >> 6 : 0xE0 | code_point >> 12;
  const char middle = 0x80 | (code_point >> 6 & 63), last = 0x80 | (code_point & 63);
  return code_point < 0x800 ? std::string{first, last} : std::string{first, middle, last};
}

}  // namespace

std::string TextAt(const platform::Picture& picture, int x, int baseline) {
  constexpr uint32_t kWideSpace = 0x3000;
  std::string text;
  while (true) {
    uint32_t code_point = CodePointAt(picture, x, baseline - kAscent, kWideWidth);
    const bool wide = code_point != 0 && code_point != kWideSpace;
    if (!wide) code_point = CodePointAt(picture, x, baseline - kAscent, kAsciiWidth);
    if (code_point == 0) break;
    text += Utf8(code_point);
    x += wide ? kWideWidth : kAsciiWidth;
  }
  text.erase(text.find_last_not_of(' ') + 1);
  return text;
}

}  // namespace graphics
