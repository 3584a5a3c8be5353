#pragma once

// For tests of widgets: a view that stands for the frame and its display. Include from *_test.cc files only.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "mobiletv/widgets/view.h"

inline std::string text_of(Stringr text) { return text.utf8().get(); }

class WidgetTest : public testing::Test {
 protected:
  static constexpr int kWidth = 800, kHeight = 400;

  WidgetTest() { root.rect = {0, 0, kWidth, kHeight}; }

  void add(View& view, const Rect_zorv& place, uint32_t flags = 0) {
    view.rect = place;
    view.flags |= VIEW_VISIBLE | flags;
    root.add_child(view);
    draw();
  }
  void draw() {
    root.update_layout();
    dc.set_surface({reinterpret_cast<uint8_t*>(pixels.data()), kWidth, kHeight, {4, 4 * kWidth, PIX_RGBA}});
    root.on_draw(dc);
  }

  // Places are those in the frame.
  void point(int code, int x, int y, int argument = 0) {
    root.on_mouse({code, 0, x, y, 0, 0, argument, nullptr});
    draw();
  }
  void click(int x, int y) {
    point(EVENT_PRESS, x, y);
    point(EVENT_RELEASE, x, y);
  }
  int press_key(int key, uint32_t modifiers = 0, int code = EVENT_KEY_DOWN) {
    const int used = root.on_key({code, modifiers, 0, 0, 0, 0, key, nullptr});
    draw();
    return used;
  }

  View root;
  DC dc;
  std::vector<uint32_t> pixels = std::vector<uint32_t>(kWidth * kHeight);
};
