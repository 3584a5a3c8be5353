#include "mobiletv/widgets/menu.h"

#include <algorithm>

#include "mobiletv/widgets/look.h"

namespace {

constexpr int kBorder = 2, kTextStart = 22, kColumnGap = 26, kRightMargin = 10, kSeparatorHeight = 11;
constexpr uint32_t kSeparatorColor = 0xADAA9C, kDisabledColor = 0x808080;

// How accelerators are written. The lower 8 bits are a key.
constexpr struct {
  Stringr name;
  uint32_t code;
} maps[] = {
    {u"Ctrl"_s, 0x200},  {u"Alt"_s, 0x400},   {u"Shift"_s, 0x100}, {u"Up"_s, KEY_UP},    {u"Dn"_s, KEY_DOWN},
    {u"PageUp"_s, 0x21}, {u"PageDn"_s, 0x22}, {u"Break"_s, 3},     {u"Tab"_s, 9},        {u"Enter"_s, KEY_ENTER},
    {u"F1"_s, 0x70},     {u"F2"_s, 0x71},     {u"F3"_s, 0x72},     {u"F4"_s, 0x73},      {u"F5"_s, 0x74},
    {u"F6"_s, 0x75},     {u"F7"_s, 0x76},     {u"F8"_s, 0x77},     {u"F9"_s, 0x78},      {u"F10"_s, 0x79},
    {u"F11"_s, 0x7A},    {u"F12"_s, 0x7B},    {u"<-"_s, KEY_LEFT}, {u"->"_s, KEY_RIGHT}, {u"="_s, 0xBB},
    {u"-"_s, 0xBD},      {u"{"_s, 0xDB},
};

uint32_t upper(char16_t letter) { return letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter; }

uint32_t key_code(Stringr name) {
  for (const auto& [known, code] : maps) {
    if (known == name) return code;
  }
  const uint32_t key = name.length() == 1 ? upper(name[0]) : 0;
  return (key >= 'A' && key <= 'Z') || (key >= '0' && key <= '9') ? key : 0;
}

String take_part(String* text) {
  const int tab = text->find(u"\t"_s), end = tab < 0 ? text->length() : tab;
  const String part = text->part(0, end);
  text->erase_between(0, std::min(end + 1, text->length()));
  return part;
}

CommandData parse(String text) {
  CommandData data;
  data.label = take_part(&text);
  data.accelerator = take_part(&text);
  data.note = text;
  return data;
}

// Calls the function with each entry that the handler of a dynamic menu names, and its number.
template <typename Function>
void for_each_entry(CommandHandler handler, View& frame, Function function) {
  for (int i = 0;; ++i) {
    CommandData data;
    handler(frame, i, &data);
    if (data.label.empty()) return;
    function(i, data);
  }
}

}  // namespace

int menu_separator(View&, int, CommandData*) { return MENU_SEPARATOR; }

MenuBar::MenuBar() {
  for (Menu* menu = menus + 1; menu < std::end(menus); ++menu) {
    menu->previous_ = menu - 1;
    menu->previous_->next_ = menu;
  }
  menus[0].flags = VIEW_NO_CAPTURE;  // it holds the pointer itself, while a menu is open
}

// The deeper a level, the further in front.
void View::add_menu(MenuBar& bar) {
  for (Menu* menu = std::end(bar.menus); menu-- > bar.menus;) add_child(*menu);
}

// ---- Entries

void Menu::build_menu(const MenuLoadData* entries) {
  for (const MenuLoadData* entry = entries; !entry->text.empty(); ++entry) {
    CommandData data = parse(entry->text);
    data.state = entry->submenu ? uint32_t{MENU_SUBMENU} : entry->handler(root(), -1, nullptr);
    append(std::move(data), {entry->submenu, entry->handler});
  }
  if (!pops_up_) register_accels(entries);
}

void Menu::register_accels(const MenuLoadData* entries) {
  for (const MenuLoadData* entry = entries; !entry->text.empty(); ++entry) {
    if (entry->submenu) {
      register_accels(entry->submenu);
      continue;
    }
    register_accel(parse(entry->text).accelerator, 0, entry->handler);
    if (!(entry->handler(root(), -1, nullptr) & MENU_DYNAMIC)) continue;
    for_each_entry(entry->handler, root(),
                   [&](int id, const CommandData& data) { register_accel(data.accelerator, id, entry->handler); });
  }
}

void Menu::register_accel(Stringr text, int id, CommandHandler handler) {
  StringList names;
  names.tokenify(text, u"+"_s);
  Accelerator added = {0, id, handler};
  for (const String& name : names) added.key |= key_code(name);
  if (added.key == 0) return;
  const Accelerator* const place =
      std::lower_bound(accelerators_.begin(), accelerators_.end(), added.key,
                       [](const Accelerator& accelerator, uint32_t key) { return accelerator.key < key; });
  if (place == accelerators_.end() || place->key != added.key) {
    accelerators_.insert(place - accelerators_.begin(), added);
  }
}

void Menu::append(CommandData data, const Source& source) {
  const int height = data.state & MENU_SEPARATOR ? kSeparatorHeight : interface_font().height() + 10;
  const int size = pops_up_ ? height : text_width(data.label, true) + 8;
  const int end = start_of(items_.count()) + size;
  items_.append({std::move(data), source, end});
}

int Menu::start_of(int item) const { return item > 0 ? items_[item - 1].end : kBorder; }

int Menu::widest(String CommandData::*text, bool mnemonics) const {
  int width = 0;
  for (const Item& item : items_) width = std::max(width, text_width(item.data.*text, mnemonics));
  return width;
}

// ---- Opening and closing

void Menu::popup(const Source& source, int x, int y, int selected) {
  selected_ = selected;
  items_.clear();
  pops_up_ = true;
  if (source.entries) {
    build_menu(source.entries);
  } else {
    for_each_entry(source.handler, root(), [&](int, const CommandData& data) { append(data, source); });
    if (items_.count() == 0) append({u"[empty]"_s, {}, {}, MENU_DISABLED}, source);
  }
  accelerator_column_ = widest(&CommandData::label, true) + kColumnGap;
  const int width = accelerator_column_ + widest(&CommandData::accelerator, false) + kRightMargin;
  const int height = start_of(items_.count()) + kBorder;
  flags = VIEW_VISIBLE | VIEW_CAPTURED | VIEW_NO_CAPTURE;
  rect = Rect_zorv{0, 0, width, height}.moved(std::max(std::min(x, parent->rect.right - width), 0),
                                              std::max(std::min(y, parent->rect.bottom - height), 0));
  redraw();
}

bool Menu::popup_submenu(int selected) {
  if (selected_ == kNone || !(items_[selected_].data.state & MENU_SUBMENU) || !next_) return false;
  const int start = start_of(selected_);
  const Source& source = items_[selected_].source;
  if (pops_up_) {
    next_->popup(source, rect.right - 4, rect.top + start - kBorder, selected);
  } else {
    next_->popup(source, rect.left + start + 1, rect.bottom - 1, selected);
  }
  return true;
}

Menu& Menu::bar() {
  Menu* menu = this;
  while (menu->pops_up_ && menu->previous_) menu = menu->previous_;
  return *menu;
}

void Menu::hide_following() {
  for (Menu* menu = next_; menu; menu = menu->next_) menu->flags = 0;
}

void Menu::close_all() {
  Menu& first = bar();
  first.selected_ = kNone;
  first.flags &= ~VIEW_CAPTURED;
  first.hide_following();
  redraw();
}

void Menu::trigger_command() {
  if (selected_ == kNone) return;
  const Item& item = items_[selected_];
  if (item.data.state & (MENU_DISABLED | MENU_SUBMENU | MENU_SEPARATOR)) return;
  const CommandHandler handler = item.source.handler;
  const int id = selected_;
  close_all();
  handler(root(), id, nullptr);
}

// ---- The user's input

void Menu::on_mouse(const WindowEvent& event) {
  const bool moved = event.code == EVENT_MOVE;
  if (!moved && event.code != EVENT_PRESS) return;
  if (!rect.contains(event.x, event.y)) {
    if (!moved || !pops_up_) close_all();
    return;
  }
  const int place = pops_up_ ? event.view_y : event.view_x;
  int hit = 0;
  while (hit < items_.count() && place >= items_[hit].end) ++hit;
  if (hit == items_.count() || items_[hit].data.state & MENU_SEPARATOR || (moved && hit == selected_)) return;
  hide_following();
  selected_ = hit;
  flags |= VIEW_CAPTURED;
  redraw();
  if (!popup_submenu(kNone) && !moved) trigger_command();
}

int Menu::on_key(const WindowEvent& event) {
  if (event.code != EVENT_KEY_DOWN) return pops_up_;
  const int key = event.argument;
  if (!pops_up_) {
    const bool may_be_command = event.modifiers || (key >= KEY_F1 && key <= KEY_F24);
    if (may_be_command && run_accelerator(key | event.modifiers << 8)) return 1;
    if (!(event.modifiers & MODIFIER_ALT)) return 0;
  }
  redraw();
  if (key == KEY_ENTER) {
    trigger_command();
  } else if (key == KEY_RIGHT) {
    if (!popup_submenu(0)) move_along_bar(1);
  } else if (!pops_up_) {
    choose_letter(key);
  } else if (key == KEY_UP || key == KEY_DOWN) {
    move_selection(key == KEY_UP ? -1 : 1);
  } else if (key == KEY_ESCAPE || key == KEY_LEFT) {
    flags = 0;
    if (previous_ && previous_->pops_up_) return 1;
    key == KEY_LEFT ? move_along_bar(-1) : close_all();
  } else {
    choose_letter(key);
  }
  return 1;
}

bool Menu::run_accelerator(uint32_t key) {
  for (const Accelerator& accelerator : accelerators_) {
    if (accelerator.key != key) continue;
    const auto [_, id, handler] = accelerator;
    handler(root(), id, nullptr);
    return true;
  }
  return false;
}

// From the last menu to the first one and back.
void Menu::move_along_bar(int step) {
  Menu& first = bar();
  if (first.items_.count() == 0) return;
  first.hide_following();
  first.move_selection(step);
  first.popup_submenu(0);
}

void Menu::move_selection(int step) {
  const int count = items_.count();
  int item = selected_ == kNone && step < 0 ? 0 : selected_;
  for (int tries = 0; tries < count; ++tries) {
    item = (item + step + count) % count;
    if (items_[item].data.state & MENU_SEPARATOR) continue;
    selected_ = item;
    return;
  }
}

void Menu::choose_letter(int key) {
  for (int i = 0; i < items_.count(); ++i) {
    const String& label = items_[i].data.label;
    const int mark = label.find(u"&"_s);
    if (mark < 0 || upper(label[mark + 1]) != upper(key)) continue;
    selected_ = i;
    if (!popup_submenu(0)) trigger_command();
    return;
  }
}

// ---- Drawing

void Menu::on_draw(DC& dc) {
  dc.fill_rc(dc.window.bounds(), WHITE);
  if (pops_up_) draw_outline(dc, dc.window.bounds(), SELECTED_TEXT_COLOR);
  for (int i = 0; i < items_.count(); ++i) draw_item(dc, i);
}

void Menu::draw_item(DC& dc, int index) const {
  const auto& [data, source, end] = items_[index];
  const int start = start_of(index), width = rect.width();
  const bool selected = index == selected_;
  if (!pops_up_) {
    const uint32_t color = draw_selection(dc, {start, 0, end, rect.height()}, selected);
    draw_text(dc, start + 4, 5, data.label, color, {.mnemonics = true});
    return;
  }
  uint32_t color = draw_selection(dc, {kBorder, start, width - kBorder, end}, selected);
  if (data.state & MENU_SEPARATOR) return dc.fill_rc({4, start + 4, width - 4, start + 5}, kSeparatorColor);
  if (data.state & MENU_SUBMENU) dc.draw_triangle_mark(width - 10, start + 5, BLACK);
  if (data.state & MENU_CHECKED) dc.draw_check_mark(6, start + 7, BLACK);
  if (data.state & MENU_DISABLED) color = kDisabledColor;
  draw_text(dc, kTextStart, start + 5, data.label, color, {.mnemonics = true});
  draw_text(dc, accelerator_column_, start + 5, data.accelerator, color);
}
