#include "mobiletv/widgets/scroll_view.h"

#include <algorithm>
#include <utility>

#include "mobiletv/widgets/look.h"

// A bar has a button at each end; the thumb is at least 8 pixels long:
//
//   0        24                     track + 32   track + 56
//   | button | ...... thumb ........ | button     |
namespace {

constexpr int kButton = 24, kSmallestThumb = 8, kButtons = 2 * kButton + kSmallestThumb, kShortestView = 80;
constexpr uint32_t kTroughColor = 0xE0E0E0;

}  // namespace

bool ScrollView::Axis::has_bar() const { return length > kShortestView && total > page; }

int ScrollView::scroll(int step) {
  const int axis = step & 1, page = axes[axis].page * 15 >> 4;
  return move(axis, !(step & 2) ? step >> 2 : step < 0 ? -page : page);
}

int ScrollView::move(int axis, int64_t distance) {
  Axis& moved = axes[axis];
  const int position = std::clamp<int64_t>(moved.position + distance, 0, std::max(moved.total - 1, 0));
  return position - std::exchange(moved.position, position);
}

void ScrollView::draw_scroll_bar(DC& dc) {
  axes[HORIZONTAL].length = rect.width();
  axes[VERTICAL].length = rect.height();
  for (Axis& axis : axes) {
    axis.page = axis.unit > 0 ? axis.length / axis.unit : 0;
    if (axis.total <= axis.page) axis.position = 0;  // all can be seen, and no bar would bring it back
  }
  for (const int axis : {HORIZONTAL, VERTICAL}) {
    if (!axes[axis].has_bar()) continue;
    place_thumb(&axes[axis], axes[!axis].has_bar());
    draw_bar(dc, axis);
    Rect_zorv rest = dc.window.bounds();
    (axis == HORIZONTAL ? rest.bottom : rest.right) -= kBarWidth;
    dc.window = dc.window.cut(rest);
  }
}

void ScrollView::place_thumb(Axis* axis, bool other_has_bar) {
  axis->track = axis->length - kButtons - (other_has_bar ? kBarWidth : 0);
  const int64_t first = std::min(axis->total - axis->page, axis->position), total = axis->total;
  axis->thumb_start = (first * axis->track + total / 2) / total + kButton;
  axis->thumb_end = ((first + axis->page) * axis->track + total / 2) / total + kButton + kSmallestThumb;
}

void ScrollView::draw_bar(DC& dc, int axis) const {
  const int width = dc.window.width, height = dc.window.height;
  const auto part = [&](int from, int to) {
    return axis == HORIZONTAL ? Rect_zorv{from, height - kBarWidth, to, height}
                              : Rect_zorv{width - kBarWidth, from, width, to};
  };
  const auto raise = [&](const Rect_zorv& rect) {
    dc.fill_rc(rect, FACE_COLOR);
    dc.raise_edge(rect);
  };
  const auto draw_button = [&](const Rect_zorv& rect, int mark) {
    constexpr int kMargin = 4;
    raise(rect);
    dc.draw_scroll_mark(rect.left + kMargin, rect.top + kMargin, BLACK, static_cast<ScrollMark>(mark));
  };
  const Axis& drawn = axes[axis];
  dc.fill_rc(part(0, drawn.length), kTroughColor);
  draw_button(part(0, kButton), axis == HORIZONTAL ? MARK_LEFT : MARK_UP);
  draw_button(part(drawn.track + kButtons - kButton, drawn.track + kButtons),
              axis == HORIZONTAL ? MARK_RIGHT : MARK_DOWN);
  raise(part(drawn.thumb_start, drawn.thumb_end));
}

int ScrollView::bar_at(int x, int y) const {
  if (x < 0 || y < 0 || x >= rect.width() || y >= rect.height()) return kNone;
  if (axes[HORIZONTAL].has_bar() && y >= rect.height() - kBarWidth) return HORIZONTAL;
  return axes[VERTICAL].has_bar() && x >= rect.width() - kBarWidth ? int{VERTICAL} : kNone;
}

bool ScrollView::on_scroll_bar(const WindowEvent& event) {
  if (event.code == EVENT_SCROLL || event.code == EVENT_LEAVE) return false;
  if (event.code == EVENT_DRAG && dragged_ != kNone) {
    Axis& axis = axes[dragged_];
    const int64_t place = drag_offset_ + (dragged_ == HORIZONTAL ? event.view_x : event.view_y);
    axis.position =
        std::clamp<int64_t>((place * axis.total + axis.track / 2) / axis.track, 0, std::max(axis.total - axis.page, 0));
    redraw();
    return true;
  }
  if (event.code == EVENT_RELEASE && std::exchange(dragged_, kNone) != kNone) return true;
  const int axis = bar_at(event.view_x, event.view_y);
  if (axis != kNone && event.code == EVENT_PRESS) press_bar(axis, axis == HORIZONTAL ? event.view_x : event.view_y);
  return axis != kNone;
}

void ScrollView::press_bar(int axis, int place) {
  const Axis& pressed = axes[axis];
  const int end = pressed.track + kButtons;
  if (place < kButton) {
    scroll(SCROLL_LEFT | axis);
  } else if (place < pressed.thumb_start) {
    scroll(SCROLL_PAGE_LEFT | axis);
  } else if (place < pressed.thumb_end) {
    dragged_ = axis;
    drag_offset_ = pressed.thumb_start - kButton - place;
  } else if (place < end - kButton) {
    scroll(SCROLL_PAGE_RIGHT | axis);
  } else if (place < end) {
    scroll(SCROLL_RIGHT | axis);
  }
  redraw();
}
