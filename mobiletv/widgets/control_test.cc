#include "mobiletv/widgets/control.h"

#include "mobiletv/drawing/font.h"
#include "mobiletv/widgets/edit_box.h"
#include "mobiletv/widgets/list_view.h"
#include "mobiletv/widgets/look.h"
#include "mobiletv/widgets/widget_testing.h"

namespace {

class ControlTest : public WidgetTest {
 protected:
  void add_control(Control& control, const Rect_zorv& place, uint32_t flags = 0) {
    control.handler = [&](Control& caller) {
      EXPECT_EQ(&caller, &control);
      ++calls;
    };
    add(control, place, flags);
  }

  int calls = 0;
  const int line = interface_font().height();
  const int letter = interface_font().char_width();
};

TEST_F(ControlTest, AButtonIsReleasedWhereItWasPressed) {
  ButtonBox2 button;
  add_control(button, {10, 10, 110, 50}, VIEW_RAISED_EDGE);
  click(20, 20);
  EXPECT_EQ(1, calls);
  point(EVENT_PRESS, 20, 20);
  EXPECT_TRUE(button.flags & VIEW_SUNKEN_EDGE);
  point(EVENT_DRAG, 300, 20);
  point(EVENT_RELEASE, 300, 20);
  EXPECT_TRUE(button.flags & VIEW_RAISED_EDGE);
  EXPECT_EQ(1, calls);
}

TEST_F(ControlTest, TextIsEdited) {
  // What is typed, after a press behind the text "hello". Other keys: < > one to the left or right, { } the same with
  // Shift, [ ] to the start or end, ~ Backspace, # Delete.
  const struct {
    std::u16string keys;
    std::string text;
    int anchor, cursor, calls;
  } kCases[] = {
      {u"!", "hello!", 6, 6, 1},    {u"<<\u00E9\u20AC", "hel\u00E9\u20AClo", 5, 5, 2},
      {u"{{y", "hely", 4, 4, 1},    {u"[}}#", "llo", 0, 0, 1},
      {u"[#>~", "llo", 0, 0, 2},    {u"[~<", "hello", 0, 0, 0},
      {u"]>#\t", "hello", 5, 5, 0}, {u"{{{", "hello", 5, 2, 0},
      {u"{{<", "hello", 2, 2, 0},
  };
  const std::u16string kKeys = u"<>{}[]~#";
  constexpr int kCodes[] = {KEY_LEFT, KEY_RIGHT, KEY_LEFT, KEY_RIGHT, KEY_HOME, KEY_END, KEY_BACKSPACE, KEY_DELETE};
  EditBox2 box;
  add_control(box, {10, 10, 300, 50}, VIEW_ACTIVATABLE);
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.text);
    calls = 0;
    box.text = u"hello"_s;
    click(290, 20);
    for (const char16_t key : c.keys) {
      const size_t special = kKeys.find(key);
      const bool shift = special == 2 || special == 3;
      EXPECT_EQ(1, special == kKeys.npos ? press_key(key, 0, EVENT_CHARACTER) : press_key(kCodes[special], shift));
    }
    EXPECT_EQ(c.text, text_of(box.text));
    EXPECT_EQ(c.anchor, box.anchor);
    EXPECT_EQ(c.cursor, box.cursor);
    EXPECT_EQ(c.calls, calls);
  }

  box.text = u"hello"_s;
  point(EVENT_PRESS, 10 + letter, 20);
  point(EVENT_DRAG, 10 + 3 * letter, 20);
  point(EVENT_RELEASE, 10 + 3 * letter, 20);
  EXPECT_EQ((Rect_zorv{10 + 2 + 3 * letter, 15, 10 + 4 + 3 * letter, 15 + line}), dc.caret);
  press_key('u', 0, EVENT_CHARACTER);
  EXPECT_EQ("hulo", text_of(box.text));
  point(EVENT_DOUBLE_CLICK, 20, 20);
  press_key(KEY_DELETE);
  EXPECT_EQ("", text_of(box.text));

  box.flags |= EditBox2::READ_ONLY;
  EXPECT_EQ(0, press_key('a', 0, EVENT_CHARACTER));
  EXPECT_EQ(0, press_key(KEY_F1));
}

TEST_F(ControlTest, AComboBoxLetsChoose) {
  ComboBox2 box;
  for (Stringr item : {u"One"_s, u"Two"_s, u"Three"_s}) box.list.items.append(item);
  add_control(box, {10, 10, 210, 50}, VIEW_ACTIVATABLE);
  TextBox2 behind;
  add(behind, {0, 50, 400, 200});
  const auto is_open = [&] { return &box.list == root.children[0]; };

  click(200, 20);
  ASSERT_TRUE(is_open());
  point(EVENT_MOVE, 20, 50 + 2 * line + 5);
  EXPECT_EQ(2, box.list.selected);
  click(20, 50 + line + 5);
  EXPECT_FALSE(is_open());
  EXPECT_EQ("Two", text_of(box.text));
  EXPECT_EQ(1, calls);

  // A press beside the list closes it, and what follows goes where the pointer is.
  for (const int x : {300, 200}) {
    click(200, 20);
    ASSERT_TRUE(is_open());
    click(x, 20);
    EXPECT_FALSE(is_open());
  }
  point(EVENT_PRESS, 200, 20);
  point(EVENT_RELEASE, 500, 300);
  click(500, 300);
  EXPECT_FALSE(is_open());
  EXPECT_FALSE(box.flags & VIEW_CAPTURED);

  point(EVENT_SCROLL, 20, 20, 9);
  EXPECT_EQ("Three", text_of(box.text));
  click(20, 20);
  press_key('4', 0, EVENT_CHARACTER);
  EXPECT_EQ("4Three", text_of(box.text));
  EXPECT_EQ(2, calls);
}

TEST_F(ControlTest, OneOptionIsSelected) {
  SelectBox2 box;
  box.text = u"Mode\tA\tB\tC"_s;
  const int row = line + 4;
  add_control(box, {0, 0, 200, 3 * row + 20});
  click(20, 10 + 2 * row + 1);
  EXPECT_EQ(2, box.selected);
  click(20, 5);
  EXPECT_EQ(2, box.selected);
  point(EVENT_SCROLL, 20, 20, -1);
  EXPECT_EQ(1, box.selected);
  point(EVENT_SCROLL, 20, 20, 100);
  EXPECT_EQ(2, box.selected);
  EXPECT_EQ(4, calls);
  SelectBox2 single;
  single.text = u"the whole text"_s;
  add_control(single, {200, 0, 400, row});
  click(210, row - 1);
  EXPECT_EQ(0, single.selected);
}

TEST_F(ControlTest, AListScrollsByColumns) {
  ListView2 list;
  const int row = line + 6, column = 20 * letter + ListView2::kIconSize;
  for (int i = 0; i < 20; ++i) list.items.append({u"file "_s + i, 0});
  add_control(list, {0, 0, 2 * column + 10, 5 * row + 24});
  ASSERT_TRUE(list.axes[ScrollView::HORIZONTAL].has_bar());
  click(column + 5, row + 5);
  EXPECT_EQ(6, list.selected);
  const int bar = 5 * row + 12;
  click(2 * column + 5, bar);  // one column on
  EXPECT_EQ(1, list.axes[ScrollView::HORIZONTAL].position);
  point(EVENT_DOUBLE_CLICK, column + 5, row + 5);
  EXPECT_EQ(11, list.selected);
  EXPECT_EQ(1, calls);

  // The thumb is drawn to the end, where the last column is seen.
  const int thumb = list.axes[ScrollView::HORIZONTAL].thumb_start + 1;
  point(EVENT_PRESS, thumb, bar);
  point(EVENT_DRAG, kWidth - 1, 0);
  point(EVENT_RELEASE, kWidth - 1, 0);
  EXPECT_EQ(2, list.axes[ScrollView::HORIZONTAL].position);
  click(column + 5, 4 * row + 5);
  EXPECT_EQ(19, list.selected);

  // What the bar would hide is seen when there are few items.
  while (list.items.count() > 9) list.items.remove(0);
  list.rect.bottom = 6 * row;
  draw();
  EXPECT_FALSE(list.axes[ScrollView::HORIZONTAL].has_bar());
  click(5, 5 * row + 5);
  EXPECT_EQ(5, list.selected);
  EXPECT_EQ(1, calls);
}

TEST_F(ControlTest, IconsStandBesideTheirItems) {
  uint32_t pixels_of_icons[2 * ListView2::kIconSize][ListView2::kIconSize];
  for (int y = 0; y < 2 * ListView2::kIconSize; ++y) {
    for (uint32_t& pixel : pixels_of_icons[y]) pixel = y < ListView2::kIconSize ? 0xFF0000 : 0x00FF00;
  }
  VideoPicture strip;
  strip.planes[0] = reinterpret_cast<const uint8_t*>(pixels_of_icons);
  strip.linesize = sizeof pixels_of_icons[0];
  strip.width = ListView2::kIconSize;
  strip.height = 2 * ListView2::kIconSize;
  strip.format = PIX_RGB32;
  ListView2 list;
  list.set_icons(strip);
  for (int icon : {1, 0, 2}) list.items.append({u"x"_s, icon});
  add(list, {0, 0, 400, 200});
  const int row = line + 6;
  const uint32_t expected[] = {0x00FF00, 0x0000FF, WHITE};  // the display has red in the lowest bits
  for (int i = 0; i < 3; ++i) EXPECT_EQ(expected[i], pixels[(i * row + row / 2) * kWidth + 8] & 0xFFFFFF) << i;
}

TEST(ScrollView, StepsByUnitsAndPages) {
  struct : ScrollView {
  } view;
  view.axes[ScrollView::VERTICAL].total = 25;
  view.axes[ScrollView::VERTICAL].page = 10;
  const struct { int step, moved; } kSteps[] = {{7, 9}, {5, 1}, {7, 9}, {7, 5}, {7, 0}, {-1, -9}, {-3, -1}, {4, 0}};
  for (const auto& [step, moved] : kSteps) EXPECT_EQ(moved, view.scroll(step)) << step;
  EXPECT_EQ(14, view.axes[ScrollView::VERTICAL].position);
}

}  // namespace
