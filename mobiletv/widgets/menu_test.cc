#include "mobiletv/widgets/menu.h"

#include "mobiletv/widgets/widget_testing.h"

namespace {

// What was called, in this order.
std::string commands;

template <char kName, uint32_t kState = 0>
int command(View&, int id, CommandData*) {
  if (id >= 0) commands += kName + std::to_string(id) + ' ';
  return kState;
}

int recent_files(View&, int id, CommandData* data) {
  constexpr Stringr kFiles[] = {u"&1 film\tCtrl+1"_s, u"&2 song\tCtrl+2"_s};
  if (id < 0) return MENU_SUBMENU | MENU_DYNAMIC;
  if (!data) {
    commands += "recent" + std::to_string(id) + ' ';
  } else if (id < 2) {
    data->label = kFiles[id].part(0, 7);
    data->accelerator = kFiles[id].part(8, 14);
  }
  return 0;
}
int no_files(View&, int id, CommandData*) { return id < 0 ? MENU_SUBMENU | MENU_DYNAMIC : 0; }

constexpr MenuLoadData kSpeed[] = {{u"&Slow"_s, command<'s'>}, {u"&Fast\tCtrl+Shift+f"_s, command<'f'>}, {}};
constexpr MenuLoadData kPlay[] = {
    {u"&Play\tCtrl+P\tnote"_s, command<'p'>}, {u"&Record"_s, command<'r', MENU_DISABLED>}, {u"-"_s, menu_separator},
    {u"S&peed"_s, nullptr, kSpeed},           {u"&Again\tCtrl+P"_s, command<'a'>},         {}};
constexpr MenuLoadData kFile[] = {
    {u"&Open\tF5"_s, command<'o'>}, {u"&Recent"_s, recent_files}, {u"&None"_s, no_files}, {}};
constexpr MenuLoadData kSeparators[] = {{u"-"_s, menu_separator}, {u"-"_s, menu_separator}, {}};
constexpr MenuLoadData kBar[] = {
    {u"&File"_s, nullptr, kFile}, {u"&Play"_s, nullptr, kPlay}, {u"&Lines"_s, nullptr, kSeparators}, {}};

class MenuTest : public WidgetTest {
 protected:
  MenuTest() {
    commands.clear();
    root.add_menu(bar);
    bar.menus[0].flags |= DOCK_TOP | VIEW_VISIBLE;
    bar.menus[0].dock_size = 40;
    bar.menus[0].build_menu(kBar);
    draw();
  }

  int open_menus() const {
    int count = 0;
    for (const Menu& menu : bar.menus) count += menu.flags & VIEW_VISIBLE ? 1 : 0;
    return count - 1;
  }

  MenuBar bar;
};

TEST_F(MenuTest, KeysAloneReachEveryCommand) {
  struct Key {
    int key;
    uint32_t modifiers = 0;
  };
  constexpr Key kLeft = {KEY_LEFT}, kRight = {KEY_RIGHT}, kUp = {KEY_UP}, kDown = {KEY_DOWN}, kEnter = {KEY_ENTER},
                kEscape = {KEY_ESCAPE}, kAltP = {'P', MODIFIER_ALT}, kAltF = {'F', MODIFIER_ALT};
  const struct {
    std::vector<Key> keys;
    std::string commands;
    int open = 0;
  } kCases[] = {
      {{{'P', MODIFIER_CTRL}, {KEY_F1 + 4}, {'F', MODIFIER_CTRL | MODIFIER_SHIFT}, {'2', MODIFIER_CTRL}},
       "p0 o0 f0 recent1 "},
      {{kAltP, kEnter}, "p0 "},
      {{kAltP, kUp, kEnter}, "a4 "},                                 // from the first to the last
      {{kAltP, kDown, kDown, kRight, kDown, kEnter}, "f1 "},         // over the separator and into the submenu
      {{kAltP, {'P'}, {'P'}}, "p0 "},                                // the first with that letter; then none is open
      {{kAltP, kDown, kEnter}, "", 1},                               // is disabled
      {{kAltP, kDown, kDown, kRight, kLeft, kLeft, kEnter}, "o0 "},  // out of the submenu and along the bar
      {{kAltF, kLeft, kUp, kDown}, "", 1},                           // only separators
      {{kAltF, kLeft, kRight, {'R'}, {'2'}}, "recent1 "},
      {{kAltF, {'N'}, kEnter}, "", 2},  // is empty
      {{kAltF, {'R'}, kEscape}, "", 1},
      {{kAltF, {'R'}, kEscape, kEscape}, ""},
      {{kAltF, {'Q'}, {'P', MODIFIER_CTRL}}, "", 1},  // an open menu takes all keys
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    commands.clear();
    for (const auto [key, modifiers] : c.keys) press_key(key, modifiers);
    EXPECT_EQ(c.commands, commands);
    EXPECT_EQ(c.open, open_menus());
    while (open_menus() > 0) press_key(KEY_ESCAPE);
  }
  EXPECT_EQ(0, press_key(KEY_DOWN));
  EXPECT_EQ(0, press_key('X', MODIFIER_CTRL));
}

TEST_F(MenuTest, ThePointerOpensAndClosesMenus) {
  click(10, 10);
  EXPECT_EQ(1, open_menus());
  const int second = 10 + 2 + 8 + 4 * 16;
  point(EVENT_MOVE, second, 10);
  const Rect_zorv play = bar.menus[1].rect;
  const auto y_of = [&](int item) { return play.top + 2 + 40 * item + 20 - (item > 2 ? 29 : 0); };
  point(EVENT_MOVE, play.left + 9, y_of(3));
  EXPECT_EQ(2, open_menus());
  point(EVENT_MOVE, play.left + 9, y_of(0));
  EXPECT_EQ(1, open_menus());
  click(play.left + 9, y_of(1));
  EXPECT_EQ(1, open_menus());
  click(play.left + 9, y_of(4));
  EXPECT_EQ("a4 ", commands);
  EXPECT_EQ(0, open_menus());

  click(10, 10);
  click(kWidth - 10, kHeight - 10);
  EXPECT_EQ(0, open_menus());
  EXPECT_FALSE(bar.menus[0].flags & VIEW_CAPTURED);
  EXPECT_EQ("a4 ", commands);
}

TEST_F(MenuTest, TheLastLevelOpensNoMore) {
  static constexpr MenuLoadData kDeep[] = {{u"&Deeper"_s, nullptr, kDeep}, {}};
  bar.menus[1].popup({kDeep, nullptr}, kWidth, kHeight, 0);
  EXPECT_EQ(kWidth, bar.menus[1].rect.right);
  EXPECT_EQ(kHeight, bar.menus[1].rect.bottom);
  for (int i = 0; i < 9; ++i) press_key('D');
  EXPECT_EQ(4, open_menus());
}

}  // namespace
