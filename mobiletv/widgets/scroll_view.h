#pragma once

#include "mobiletv/widgets/view.h"

// A view that shows a part of something larger, with a scroll bar along each axis that needs one. Who derives from it
// sets `unit` and `total`, draws the bars first and then, beside them, its content from `position` on.
class ScrollView : public View {
 public:
  enum { HORIZONTAL, VERTICAL };
  enum ScrollStep {  // bit 0 is the axis, bit 1 says that it goes by pages; the rest is the distance
    SCROLL_LEFT = -4,
    SCROLL_RIGHT = 4,
    SCROLL_UP = -3,
    SCROLL_DOWN = 5,
    SCROLL_PAGE_LEFT = -2,
    SCROLL_PAGE_RIGHT = 6,
    SCROLL_PAGE_UP = -1,
    SCROLL_PAGE_DOWN = 7,
  };

  // In units, such as lines, but for what is said to be in pixels.
  struct Axis {
    int position = 0;  // the first unit that is seen
    int total = 0;
    int unit = 0;  // its size in pixels

    // Found out when the bars are drawn
    int page = 0;    // what the view has room for
    int length = 0;  // of the view, in pixels
    int track = 0;   // what the thumb can move along, in pixels
    int thumb_start = 0;
    int thumb_end = 0;

    bool has_bar() const;
  };
  Axis axes[2];

  // Returns how far the view has moved.
  int scroll(int step);

 protected:
  static constexpr int kBarWidth = 24;

  int move(int axis, int64_t distance);
  // Draws the bars and takes their room from the drawing window.
  void draw_scroll_bar(DC& dc);
  // True when the event was one for the bars.
  bool on_scroll_bar(const WindowEvent& event);

 private:
  void place_thumb(Axis* axis, bool other_has_bar);
  void draw_bar(DC& dc, int axis) const;
  int bar_at(int x, int y) const;
  void press_bar(int axis, int place);

  static constexpr int kNone = -1;
  int dragged_ = kNone;  // the axis whose thumb is held
  int drag_offset_ = 0;
};
