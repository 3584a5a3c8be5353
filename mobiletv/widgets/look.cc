#include "mobiletv/widgets/look.h"

int text_width(const char16_t* text, int count, bool mnemonics) {
  const Font2& font = interface_font();
  int width = 0;
  for (int i = 0; i < count; ++i) {
    if (!mnemonics || text[i] != '&') width += font.glyph(text[i]).width;
  }
  return width;
}

int draw_text(DC& dc, int x, int y, Stringr text, uint32_t color, TextStyle style) {
  return dc.draw_text(interface_font(), x, y, text.units(), text.length(), color, style);
}

void draw_band(DC& dc, const Rect_zorv& outer, const Rect_zorv& inner, uint32_t top_left, uint32_t bottom_right) {
  dc.fill_rc({outer.left, outer.top, outer.right, inner.top}, top_left);
  dc.fill_rc({outer.left, inner.top, inner.left, inner.bottom}, top_left);
  dc.fill_rc({outer.left, inner.bottom, outer.right, outer.bottom}, bottom_right);
  dc.fill_rc({inner.right, inner.top, outer.right, inner.bottom}, bottom_right);
}

void draw_outline(DC& dc, const Rect_zorv& rect, uint32_t color) {
  draw_band(dc, rect, rect.widened(-1), color, color);
}

uint32_t draw_selection(DC& dc, const Rect_zorv& entry, bool selected) {
  if (!selected) return BLACK;
  dc.fill_rc(entry, SELECTION_COLOR);
  draw_outline(dc, entry, SELECTED_TEXT_COLOR);
  return SELECTED_TEXT_COLOR;
}
