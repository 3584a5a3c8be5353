#include "mobiletv/widgets/control.h"

#include <algorithm>

#include "mobiletv/widgets/look.h"

namespace {

// Where a line of text begins that stands in the middle of this height.
int centred_line(int height) { return (height - interface_font().height()) / 2; }

int option_height() { return interface_font().height() + 4; }

}  // namespace

void ButtonBox2::on_mouse(const WindowEvent& event) {
  constexpr uint32_t kEdges = VIEW_RAISED_EDGE | VIEW_SUNKEN_EDGE;
  const bool pressed = event.code == EVENT_PRESS && flags & VIEW_RAISED_EDGE;
  const bool released = event.code == EVENT_RELEASE && flags & VIEW_SUNKEN_EDGE;
  if (!pressed && !released) return;
  flags ^= kEdges;
  redraw();
  if (released && rect.contains(event.x, event.y)) notify();
}

void ButtonBox2::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), FACE_COLOR);
  const int x = (rect.width() - text_width(text, true)) / 2;
  draw_text(dc, x, centred_line(rect.height()), text, BLACK, {.mnemonics = true});
}

void TextBox2::on_mouse(const WindowEvent& event) {
  if (event.code == EVENT_PRESS) notify();
}

void TextBox2::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), DIALOG_COLOR);
  draw_text(dc, 2, centred_line(rect.height()), text, BLACK, {.mnemonics = true});
}

int SelectBox2::first_row_top() const { return (rect.height() - options_.count() * option_height()) / 2; }

void SelectBox2::on_mouse(const WindowEvent& event) {
  if (event.code == EVENT_PRESS) {
    const int y = event.view_y - first_row_top();
    if (y >= 0 && y < options_.count() * option_height()) selected = y / option_height();
  } else if (event.code == EVENT_SCROLL) {
    selected = std::clamp<int64_t>(int64_t{selected} + event.argument, 0, std::max(options_.count() - 1, 0));
  } else {
    return;
  }
  redraw();
  notify();
}

void SelectBox2::on_draw(DC& dc) {
  if (options_.count() == 0) options_.tokenify(text.part(text.find(u"\t"_s) + 1, text.length()), u"\t"_s);
  dc.fill_rc(dc.window.bounds(), WHITE);
  int y = first_row_top();
  for (int i = 0; i < options_.count(); ++i, y += option_height()) {
    const uint32_t color = draw_selection(dc, {2, y, rect.width() - 2, y + option_height()}, i == selected);
    draw_text(dc, 20, y + 2, options_[i], color);
  }
}

void TipTextView::on_draw(DC& dc) {
  constexpr uint32_t kTipColor = 0xFFFFE7;
  dc.fill_rc(dc.window.bounds(), kTipColor);
  draw_text(dc, 4, 0, text, BLACK, {.tab_distance = 8 * interface_font().char_width()});
  draw_outline(dc, dc.window.bounds(), BLACK);
}
