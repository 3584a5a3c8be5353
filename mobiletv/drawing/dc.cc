#include "mobiletv/drawing/dc.h"

#include <stdlib.h>

#include <iterator>

#include "mobiletv/kernels/code_pixel.h"

void DC::set_surface(const Surface& surface) {
  const FrameLayout &layout = surface.layout, &old = surface_.layout;
  const bool same = layout.step == old.step && layout.stride == old.stride && layout.format == old.format;
  if (!same) {
    surface_ = {};  // until all kernels are there
    code_build_draw_char(draw_char_, layout);
    for (int i = 0; i < 4; ++i) code_build_draw_pattern(draw_pattern_[i], layout, i);
    for (int i = 0; i < 3; ++i) code_build_fill_rect(fill_rect_[i], layout, static_cast<FillMode>(i));
    for (int i = 0; i < 6; ++i) code_build_draw_bmp(draw_bmp_[i], layout, static_cast<BitmapMode>(i));
    RgbInfo color, pixel;
    pix_fmt_to_rgb(PIX_RGB32, &color);
    pix_fmt_to_rgb(layout.format, &pixel);
    darkest_color_ = rgb_convert(1, color, pixel);
  }
  surface_ = window = surface;
}

void DC::fill_rc(const Rect_zorv& rect, uint32_t color, FillMode mode) {
  const Surface part = window.cut(rect);
  if (part.width > 0) fill_rect_[mode](part.pixels, part.width, part.height, color);
}

void DC::draw_edge(const Rect_zorv& rect, const EdgeColors& colors) {
  const auto [left, top, right, bottom] = rect;
  fill_rc({left, top, right, top + 1}, colors.top_left[0]);
  fill_rc({left + 1, top + 1, right - 2, top + 2}, colors.top_left[1]);
  fill_rc({left, bottom - 1, right, bottom}, colors.bottom_right[0]);
  fill_rc({left + 1, bottom - 2, right - 2, bottom - 1}, colors.bottom_right[1]);
  fill_rc({left, top, left + 1, bottom}, colors.top_left[0]);
  fill_rc({left + 1, top + 1, left + 2, bottom - 2}, colors.top_left[1]);
  fill_rc({right - 1, top, right, bottom}, colors.bottom_right[0]);
  fill_rc({right - 2, top + 1, right - 1, bottom - 2}, colors.bottom_right[1]);
}

int DC::draw_text(const Font2& font, int x, int y, const char16_t* text, int count, uint32_t color, TextStyle style) {
  int pen = 0;
  bool underlined = false;
  for (int i = 0; i < count; ++i) {
    if (text[i] == '\t' && style.tab_distance > 0) {
      pen += style.tab_distance - pen % style.tab_distance;
    } else if (text[i] == '&' && style.mnemonics) {
      underlined = true;
    } else {
      const Font2::Glyph& glyph = font.glyph(text[i]);
      if (style.colors) color = style.colors[i];
      draw_glyph(font, glyph, x + pen, y, color);
      const int line = y + font.height() - 2;
      if (underlined) fill_rc({x + pen, line, x + pen + glyph.width, line + 1}, color);
      underlined = false;
      pen += glyph.width;
    }
  }
  return pen;
}

void DC::draw_glyph(const Font2& font, const Font2::Glyph& glyph, int x, int y, uint32_t color) {
  const Surface part = window.cut({x, y, x + glyph.width, y + font.height()});
  if (part.width == 0) return;
  const uint8_t* coverage = glyph.coverage.get() + std::max(-y, 0) * glyph.width + std::max(-x, 0);
  draw_char_(part.pixels, coverage, part.width, part.height, glyph.width, color);
}

void DC::draw_check_mark(int x, int y, uint32_t color) {
  static constexpr uint32_t kRows[] = {0x1C, 0x38, 0x70, 0x38, 0x1C, 0x0E, 0x07};
  draw_pattern(x, y, kRows, 8, std::size(kRows), color, 1);
}

void DC::draw_triangle_mark(int x, int y, uint32_t color) {
  static constexpr uint32_t kRows[] = {0x7F, 0x3E, 0x1C, 0x08};
  draw_pattern(x, y, kRows, 8, std::size(kRows), color, 1);
}

void DC::draw_scroll_mark(int x, int y, uint32_t color, ScrollMark direction) {
  static constexpr uint32_t kRows[] = {0, 0, 0, 0x200, 0x700, 0x380, 0x1C0, 0xE0, 0x1C0, 0x380, 0x700, 0x200, 0, 0, 0};
  draw_pattern(x, y, kRows, 16, std::size(kRows), color, direction);
}

void DC::draw_pattern(int x, int y, const uint32_t* pattern, int width, int count, uint32_t color, int orientation) {
  const bool turned = orientation & 1;
  const Rect_zorv rect = {x, y, x + (turned ? count : width), y + (turned ? width : count)};
  if (intersect(rect, window.bounds()) != rect) return;
  draw_pattern_[orientation](window.at(x, y), pattern, width, count, color);
}

void DC::draw_bmp(int x, int y, const Surface& bitmap, BitmapMode mode, uint32_t key) {
  const Surface part = window.cut(bitmap.bounds().moved(x, y));
  if (part.width == 0) return;
  const auto [step, stride, format] = bitmap.layout;
  draw_bmp_[mode](part.pixels, bitmap.at(std::max(-x, 0), std::max(-y, 0)), part.width, part.height,
                  abs(step) > abs(stride) ? step : stride, key);
}
