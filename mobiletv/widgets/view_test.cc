#include "mobiletv/widgets/view.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr int kWidth = 250, kHeight = 180;

// Fills itself with its number as colour, and notes presses that go to nobody below it.
class TestView : public View {
 public:
  explicit TestView(uint32_t number = 1) : number_(number) {}
  void on_draw(DC& dc) override {
    if (!(flags & VIEW_TRANSPARENT)) dc.fill_rc(dc.window.bounds(), number_);
    View::on_draw(dc);
  }
  void on_mouse(const WindowEvent& event) override {
    events += std::to_string(event.code) + ' ';
    place = {event.view_x, event.view_y, 0, 0};
    if (event.code == EVENT_PRESS) pressed = number_;
    View::on_mouse(event);
  }
  int on_key(const WindowEvent& event) override {
    events += "key ";
    return View::on_key(event);
  }

  std::string events;
  Rect_zorv place;
  static inline uint32_t pressed = 0;

 private:
  const uint32_t number_;
};

WindowEvent at(int x, int y, int code = EVENT_PRESS) { return {code, 0, x, y, 0, 0, 0, nullptr}; }

// A tree with views on all sides, as deep as there is room, and now and then one that floats above the others.
class RandomTree {
 public:
  explicit RandomTree(int seed) : random_(seed) {
    root.rect = {0, 0, kWidth, kHeight};
    views.push_back(&root);
    add_children(&root, 0);
  }

  TestView root;
  std::vector<View*> views;  // by number - 1

 private:
  int number(int from, int to) { return from + random_() % (to - from + 1); }

  View* add(View* parent, uint32_t flags, int size) {
    owned_.push_back(std::make_unique<TestView>(views.size() + 1));
    views.push_back(owned_.back().get());
    views.back()->flags = flags | VIEW_VISIBLE;
    views.back()->dock_size = size;
    parent->add_child(*views.back());
    return views.back();
  }

  void add_children(View* parent, int depth) {
    root.update_layout();
    if (parent->rect.width() < 40 || parent->rect.height() < 40) return;  // edges and sizers take some of it
    if (number(0, 2) == 0) {
      View* floating = add(parent, VIEW_RELATIVE_RECT | number(0, 1) * VIEW_TRANSPARENT, 0);
      floating->rect = {number(0, 3), number(0, 3), number(1, 9), number(1, 9)};
    }
    // In the uppermost level there is room enough for sizes in pixels.
    if (depth == 0) add_children(add(parent, number(DOCK_LEFT, DOCK_BOTTOM), number(0, 1) ? number(20, 60) : -70), 1);
    for (int i = number(0, 3); i > 0; --i) {
      static constexpr uint32_t kExtras[] = {0, 0, VIEW_SIZER, VIEW_THIN_EDGE, VIEW_SUNKEN_EDGE | VIEW_SIZER};
      const uint32_t flags = number(DOCK_LEFT, DOCK_BOTTOM) | kExtras[number(0, 4)];
      add_children(add(parent, flags | VIEW_PERCENT, number(10, 50)), depth + 1);
    }
    add_children(add(parent, DOCK_FILL | number(0, 1) * VIEW_RAISED_EDGE, 0), depth + 1);
  }

  std::mt19937 random_;
  std::vector<std::unique_ptr<TestView>> owned_;
};

void expect_tiled(const View& parent) {
  std::vector<int> cover(kWidth * kHeight);
  const auto count = [&](const Rect_zorv& area) {
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) ++cover.at(y * kWidth + x);
    }
  };
  for (const View* child : parent.children) {
    if (!(child->flags & DOCK_MASK)) continue;
    const bool thick = child->flags & (VIEW_SUNKEN_EDGE | VIEW_RAISED_EDGE);
    count(child->rect.widened(thick ? 2 : child->flags & VIEW_THIN_EDGE ? 1 : 0));
    count(child->sizer);
  }
  const bool leaf = parent.children.count() == 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      ASSERT_EQ(!leaf && parent.rect.contains(x, y), cover[y * kWidth + x]) << x << ", " << y;
    }
  }
}

TEST(View, TilesItsRoomAndGetsThePressesOnWhatIsSeen) {
  std::vector<uint32_t> pixels(kWidth * kHeight);
  DC dc;
  int views = 0, presses = 0;
  for (int seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    RandomTree tree(seed);
    views += tree.views.size();
    for (const View* view : tree.views) ASSERT_NO_FATAL_FAILURE(expect_tiled(*view));

    dc.set_surface({reinterpret_cast<uint8_t*>(pixels.data()), kWidth, kHeight, {4, 4 * kWidth, PIX_RGB32}});
    tree.root.on_draw(dc);
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const uint32_t seen = pixels[y * kWidth + x] & 0xFFFFFF;
        if (seen > tree.views.size()) continue;  // an edge or a sizer
        tree.root.on_mouse(at(x, y));
        ASSERT_EQ(seen, TestView::pressed) << x << ", " << y;
        tree.root.on_mouse(at(x, y, EVENT_RELEASE));
        ++presses;
      }
    }
  }
  EXPECT_GT(views, 400);
  EXPECT_GT(presses, 20 * kWidth * kHeight / 2);
}

TEST(View, DocksOnEverySide) {
  const struct {
    uint32_t flags;
    int size;
    Rect_zorv expected;
  } kCases[] = {
      {DOCK_LEFT, -10, {0, 0, 90, 50}},
      {DOCK_LEFT | VIEW_PERCENT, 25, {0, 0, 25, 50}},
      {DOCK_BOTTOM | VIEW_PERCENT | VIEW_SUNKEN_EDGE, 50, {2, 27, 98, 48}},
      {DOCK_CENTER_X, 20, {40, 0, 60, 50}},
      {DOCK_CENTER_Y, -41, {0, 20, 100, 29}},
  };
  for (const auto& c : kCases) {
    TestView parent, child;
    parent.rect = {0, 0, 100, 50};
    parent.add_child(child);
    child.flags = c.flags | VIEW_VISIBLE;
    child.dock_size = c.size;
    parent.update_layout();
    EXPECT_EQ(c.expected, child.rect) << std::hex << c.flags;
  }
}

// Two views beside each other: the left one can be resized.
class ViewEventTest : public testing::Test {
 protected:
  ViewEventTest() {
    root.rect = {0, 0, 100, 50};
    root.add_child(left);
    root.add_child(right);
    left.flags = DOCK_LEFT | VIEW_SIZER | VIEW_VISIBLE;
    left.dock_size = 40;
    right.flags = DOCK_FILL | VIEW_VISIBLE;
    root.update_layout();
  }
  void send(std::initializer_list<WindowEvent> events) {
    for (const WindowEvent& event : events) root.on_mouse(event);
  }

  TestView root, left, right;
};

TEST_F(ViewEventTest, APressCapturesThePointer) {
  send({at(5, 5, EVENT_MOVE), at(60, 5, EVENT_MOVE), at(60, 5), at(5, 7, EVENT_DRAG), at(5, 7, EVENT_RELEASE)});
  EXPECT_EQ("1 4 ", left.events);
  EXPECT_EQ("1 5 2 6 ", right.events);
  EXPECT_EQ((Rect_zorv{5 - 43, 7, 0, 0}), right.place);
  right.flags |= VIEW_NO_CAPTURE;
  send({at(60, 5), at(5, 5, EVENT_DRAG)});
  EXPECT_EQ("1 4 2 ", left.events);
}

TEST_F(ViewEventTest, ASizerIsDragged) {
  send({at(41, 5), at(70, 5, EVENT_DRAG), at(70, 5, EVENT_RELEASE), at(80, 5, EVENT_DRAG)});
  EXPECT_EQ(70, left.dock_size);
  EXPECT_TRUE(root.flags & FRAME_REDRAW);
  root.update_layout();
  send({at(71, 5), at(-90, 5, EVENT_DRAG)});
  EXPECT_EQ(20, left.dock_size);
}

TEST_F(ViewEventTest, KeysGoWhereThePressWent) {
  TestView inner;
  inner.flags = DOCK_FILL | VIEW_VISIBLE | VIEW_ACTIVATABLE;
  left.flags |= VIEW_ACTIVATABLE;
  right.flags |= VIEW_ACTIVATABLE;
  right.add_child(inner);
  root.update_layout();
  const WindowEvent key = at(0, 0, EVENT_KEY_DOWN);
  send({at(5, 5), at(5, 5, EVENT_RELEASE)});
  root.on_key(key);
  send({at(60, 5), at(60, 5, EVENT_RELEASE)});
  root.on_key(key);
  EXPECT_EQ("5 6 key 4 ", left.events);
  EXPECT_EQ("5 6 key ", right.events);
  EXPECT_EQ("5 6 key ", inner.events);
}

}  // namespace
