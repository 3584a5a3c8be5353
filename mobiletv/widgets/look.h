#pragma once

#include <stdint.h>

#include "mobiletv/base/rect.h"
#include "mobiletv/base/strings.h"
#include "mobiletv/drawing/dc.h"

// What the widgets have in common to the eye. All texts are in interface_font().

constexpr uint32_t BLACK = 0, WHITE = 0xFFFFFF, FACE_COLOR = 0xC0C0C0, DIALOG_COLOR = 0xECE9D8;
constexpr uint32_t SELECTION_COLOR = 0xC0E0FF, SELECTED_TEXT_COLOR = 0x003F98;

// With mnemonics an ampersand takes no room: it underlines the next character.
int text_width(const char16_t* text, int count, bool mnemonics = false);
inline int text_width(Stringr text, bool mnemonics = false) {
  return text_width(text.units(), text.length(), mnemonics);
}
int draw_text(DC& dc, int x, int y, Stringr text, uint32_t color, TextStyle style = {});

// Colours what lies within `outer` but not within `inner`: first the left and upper parts, then the others.
void draw_band(DC& dc, const Rect_zorv& outer, const Rect_zorv& inner, uint32_t top_left, uint32_t bottom_right);
void draw_outline(DC& dc, const Rect_zorv& rect, uint32_t color);  // one pixel wide, within the rectangle

// The ground of an entry that is selected. Returns the colour of the entry's text, which is black for others.
uint32_t draw_selection(DC& dc, const Rect_zorv& entry, bool selected);
