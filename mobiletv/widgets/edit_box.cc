#include "mobiletv/widgets/edit_box.h"

#include <algorithm>

#include "mobiletv/widgets/look.h"

namespace {

constexpr int kMargin = 4, kCaretWidth = 2, kButtonWidth = 24;

bool is_printable(int character) { return (character >= ' ' && character < 0x7F) || character >= 0xA0; }

}  // namespace

// ---- EditBox2

void EditBox2::erase_text_sel() {
  const auto [from, to] = std::minmax({anchor, cursor});
  text.erase_between(from, to);
  anchor = cursor = from;
}

void EditBox2::clamp_selection() {
  anchor = std::clamp(anchor, 0, text.length());
  cursor = std::clamp(cursor, 0, text.length());
}

int EditBox2::place_at(int x) const {
  const int reached = x - kMargin + interface_font().char_width() / 2;
  int place = 0;
  while (place < text.length() && reached >= text_width(text.units(), place + 1)) ++place;
  return place;
}

void EditBox2::on_mouse(const WindowEvent& event) {
  if (event.code == EVENT_DOUBLE_CLICK) {
    cursor = 0;
    anchor = text.length();
  } else if (event.code == EVENT_PRESS || event.code == EVENT_DRAG) {
    cursor = place_at(event.view_x);
    if (event.code == EVENT_PRESS) anchor = cursor;
  } else {
    return;
  }
  redraw();
}

int EditBox2::on_key(const WindowEvent& event) {
  if (flags & READ_ONLY) return 0;
  clamp_selection();
  const String before = text;
  if (event.code == EVENT_CHARACTER) {
    if (is_printable(event.argument)) type(event.argument);
  } else if (event.code == EVENT_KEY_DOWN) {
    if (!erase(event.argument) && !move_cursor(event.argument)) return 0;
    if (!(event.modifiers & MODIFIER_SHIFT)) anchor = cursor;
  }
  redraw();
  if (!(text == before)) notify();
  return 1;
}

void EditBox2::type(char16_t unit) {
  erase_text_sel();
  text.insert(cursor, unit);
  anchor = ++cursor;
}

// True when the key is one of those that erase: the selection or, without one, a character beside the cursor.
bool EditBox2::erase(int key) {
  if (key != KEY_BACKSPACE && key != KEY_DELETE) return false;
  if (anchor == cursor) {
    cursor += key == KEY_DELETE ? 1 : -1;
    clamp_selection();
  }
  erase_text_sel();
  return true;
}

bool EditBox2::move_cursor(int key) {
  switch (key) {
    case KEY_HOME:
      cursor = 0;
      break;
    case KEY_END:
      cursor = text.length();
      break;
    case KEY_LEFT:
      --cursor;
      break;
    case KEY_RIGHT:
      ++cursor;
      break;
    default:
      return false;
  }
  clamp_selection();
  return true;
}

void EditBox2::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), WHITE);
  const int height = interface_font().height(), y = (rect.height() - height) / 2;
  draw_text(dc, kMargin, y, text, BLACK);
  if (flags & READ_ONLY || activation != root().activation) return;
  clamp_selection();
  const auto [from, to] = std::minmax({anchor, cursor});
  const int start = kMargin + text_width(text.units(), from);
  dc.fill_rc({start, y, start + text_width(text.units() + from, to - from), y + height}, 0, FILL_INVERT);
  const int x = kMargin - kCaretWidth + text_width(text.units(), cursor);
  if (x + kCaretWidth > rect.width()) return;
  dc.caret = Rect_zorv{x, y, x + kCaretWidth, y + height}.moved(rect.left, rect.top);
}

// ---- ComboBox2

void ComboBox2::on_draw(DC& dc) {
  EditBox2::on_draw(dc);
  const int width = rect.width(), left = width - kButtonWidth;
  const Rect_zorv button = {left, 0, width, rect.height()};
  dc.fill_rc(button, FACE_COLOR);
  dc.draw_scroll_mark(left + kMargin, kMargin, BLACK, MARK_DOWN);
  dc.raise_edge(button);
}

void ComboBox2::on_mouse(const WindowEvent& event) {
  const bool is_open = list.flags & VIEW_VISIBLE;
  if (event.code == EVENT_PRESS && is_open) {
    close();
  } else if (event.code == EVENT_SCROLL) {
    if (list.items.count() == 0) return;
    select(std::clamp<int64_t>(int64_t{list.selected} + event.argument, 0, list.items.count() - 1));
  } else if (event.code != EVENT_DRAG && (flags & READ_ONLY || event.view_x >= rect.width() - kButtonWidth)) {
    if (event.code == EVENT_PRESS) open();
  } else if (!is_open) {
    EditBox2::on_mouse(event);
  }
}

void ComboBox2::open() {
  ScrollView::Axis& rows = list.axes[VERTICAL];
  rows.unit = interface_font().height();
  rows.total = list.items.count();
  list.rect = {rect.left, rect.bottom, rect.right,
               static_cast<int>(std::min<int64_t>(rect.bottom + int64_t{rows.total} * rows.unit, parent->rect.bottom))};
  list.flags |= VIEW_VISIBLE;
  list.parent = parent;
  parent->children.insert(0, &list);
  redraw();
}

void ComboBox2::close() {
  Vector<View*>& views = parent->children;
  views.remove(std::find(views.begin(), views.end(), &list) - views.begin());
  list.flags &= ~VIEW_VISIBLE;
  redraw();
}

void ComboBox2::select(int item) {
  list.selected = item;
  text = list.items[item];
  clamp_selection();
  redraw();
}

// The pointer is captured so that a press anywhere else closes the list.
ComboBox2::ComboBoxView::ComboBoxView(ComboBox2& owner) : owner_(owner) {
  flags = VIEW_SUNKEN_EDGE | VIEW_NO_CAPTURE | VIEW_CAPTURED;
}

void ComboBox2::ComboBoxView::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), WHITE);
  draw_scroll_bar(dc);
  const Axis& rows = axes[VERTICAL];
  const int width = dc.window.width;
  for (int i = rows.position, y = 0; i < rows.total && y < dc.window.height; ++i, y += rows.unit) {
    const uint32_t color = draw_selection(dc, {0, y, width, y + rows.unit}, i == selected);
    draw_text(dc, 2, y + 1, items[i], color);
  }
}

void ComboBox2::ComboBoxView::on_mouse(const WindowEvent& event) {
  // The press that opened the list was one on its owner.
  if (event.code == EVENT_RELEASE) owner_.flags &= ~VIEW_CAPTURED;
  if (on_scroll_bar(event)) return;
  if (event.code == EVENT_SCROLL) {
    move(VERTICAL, int64_t{3} * event.argument);
    return redraw();
  }
  if (event.code != EVENT_MOVE && event.code != EVENT_PRESS) return;
  const bool inside = rect.contains(event.x, event.y);
  const int row = inside ? event.view_y / axes[VERTICAL].unit + axes[VERTICAL].position : items.count();
  if (event.code == EVENT_MOVE) {
    if (row >= items.count() || row == selected) return;
    selected = row;
    return redraw();
  }
  owner_.close();
  if (row >= items.count()) return;
  owner_.select(row);
  owner_.notify();
}
