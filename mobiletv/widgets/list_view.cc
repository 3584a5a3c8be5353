#include "mobiletv/widgets/list_view.h"

#include <algorithm>

#include "mobiletv/widgets/look.h"

namespace {

int row_height() { return std::max(interface_font().height() + 6, ListView2::kIconSize); }

}  // namespace

void ListView2::set_icons(const VideoPicture& strip) {
  constexpr int kPixelBytes = 4;
  icon_pixels_.reset(pool_array<uint8_t>(nullptr, kPixelBytes * kIconSize * strip.height));
  icons_ = {icon_pixels_.get(), kIconSize, strip.height, {kPixelBytes, kPixelBytes * kIconSize, PIX_RGBA}};
  blit_picture(strip, icons_);
}

// The columns are filled to the bottom if there are few enough of them; otherwise the scroll bar takes its room.
void ListView2::lay_out(int width, int height) {
  Axis& columns = axes[HORIZONTAL];
  columns.unit = 20 * interface_font().char_width() + kIconSize;
  const int rows_above_bar = (height - kBarWidth) / row_height();
  const bool fits = items.count() <= width / columns.unit * rows_above_bar;
  rows_ = std::max(fits ? height / row_height() : rows_above_bar, 1);
  columns.total = (items.count() + rows_ - 1) / rows_;
  move(HORIZONTAL, 0);  // there may be fewer than before
}

void ListView2::on_draw(DC& dc) {
  lay_out(dc.window.width, dc.window.height);
  draw_scroll_bar(dc);
  dc.fill_rc(dc.window.bounds(), WHITE);
  edges_.clear();
  int x = 0;
  for (int first = axes[HORIZONTAL].position * rows_; first < items.count() && x < dc.window.width; first += rows_) {
    x += draw_column(dc, first, x);
    edges_.append(x);
  }
}

// Returns its width.
int ListView2::draw_column(DC& dc, int first, int x) const {
  int width = axes[HORIZONTAL].unit;
  for (int i = first, y = 0; i < std::min(first + rows_, items.count()); ++i, y += row_height()) {
    const auto& [text, icon] = items[i];
    const Rect_zorv picture = {0, icon * kIconSize, kIconSize, (icon + 1) * kIconSize};
    if (icon >= 0 && picture.bottom <= icons_.height) {
      dc.draw_bmp(x, y + (row_height() - kIconSize) / 2, icons_.cut(picture), BITMAP_KEY, WHITE);
    }
    const int start = x + kIconSize, length = text_width(text);
    const uint32_t color = draw_selection(dc, {start, y, start + length + 20, y + row_height()}, i == selected);
    draw_text(dc, start + 2, y + 1, text, color);
    width = std::max(width, length + 24);
  }
  return width;
}

int ListView2::item_at(int x, int y) const {
  const int column = std::upper_bound(edges_.begin(), edges_.end(), x) - edges_.begin(), row = y / row_height();
  if (x < 0 || y < 0 || column == edges_.count() || row >= rows_) return -1;
  const int item = (column + axes[HORIZONTAL].position) * rows_ + row;
  return item < items.count() ? item : -1;
}

void ListView2::on_mouse(const WindowEvent& event) {
  if (on_scroll_bar(event)) return;
  if (event.code == EVENT_SCROLL) {
    move(HORIZONTAL, event.argument);
    return redraw();
  }
  if (event.code != EVENT_PRESS && event.code != EVENT_DOUBLE_CLICK) return;
  const int item = item_at(event.view_x, event.view_y);
  if (item < 0) return;
  selected = item;
  redraw();
  if (event.code == EVENT_DOUBLE_CLICK) notify();
}
