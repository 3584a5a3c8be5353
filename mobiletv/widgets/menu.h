#pragma once

#include "mobiletv/base/strings.h"
#include "mobiletv/widgets/view.h"

enum MenuState : uint32_t {
  MENU_DISABLED = 1,
  MENU_CHECKED = 2,
  MENU_SUBMENU = 4,
  MENU_SEPARATOR = 8,
  MENU_DYNAMIC = 0x10,  // the handler names the entries of the submenu
};

// What an entry of a menu shows.
struct CommandData {
  String label;  // an ampersand stands before the letter that chooses the entry
  String accelerator;
  String note;  // isn't drawn
  uint32_t state = 0;
};

// A command. The frame's handler is called in three ways:
//
//   (-1, null)    returns the entry's state: MENU_ flags
//   (i, null)     does it
//   (i, data)     of a dynamic submenu: fills in entry i; an empty label ends the list
using CommandHandler = int (*)(View& frame, int id, CommandData* data);

// Describes a menu as a constant list of entries, which ends with an empty one. An entry with a list of its own opens
// that; all others have a handler.
//
//   constexpr MenuLoadData kFileMenu[] = {{u"&Open\tCtrl+O"_s, open_file}, {u"-"_s, menu_separator}, {}};
//   constexpr MenuLoadData kBar[] = {{u"&File"_s, nullptr, kFileMenu}, {}};
struct MenuLoadData {
  Stringr text;  // label, accelerator and note, separated by TABs
  CommandHandler handler = nullptr;
  const MenuLoadData* submenu = nullptr;
};
int menu_separator(View& frame, int id, CommandData* data);

// A menu that lies across its parent, or one that pops up over it. The menus of a MenuBar follow each other: each opens
// the next one, and all are closed by a command or by a press beside them. Not in use today.
class Menu : public View {
 public:
  // Appends the entries. Those of the bar have their accelerators registered, with those of all menus below.
  void build_menu(const MenuLoadData* entries);

  // Shows a menu of these entries, or of those that the handler names, with the left top corner at this place of the
  // frame if there is room.
  struct Source {
    const MenuLoadData* entries;
    CommandHandler handler;
  };
  void popup(const Source& source, int x, int y, int selected);

  // Has the handler called with this id for a key: "Ctrl+Shift+O". The first command for a key stays.
  void register_accel(Stringr text, int id, CommandHandler handler);

  void on_mouse(const WindowEvent& event) override;
  int on_key(const WindowEvent& event) override;
  void on_draw(DC& dc) override;

 private:
  friend struct MenuBar;
  static constexpr int kNone = -1;

  struct Item {
    CommandData data;
    Source source;
    int end = 0;  // of the room that it takes along the menu
  };
  struct Accelerator {
    uint32_t key;
    int id;
    CommandHandler handler;
  };

  void register_accels(const MenuLoadData* entries);
  void append(CommandData data, const Source& source);
  int start_of(int item) const;
  int widest(String CommandData::*text, bool mnemonics) const;

  Menu& bar();
  void hide_following();
  void close_all();
  bool popup_submenu(int selected);
  void trigger_command();
  void move_along_bar(int step);
  void move_selection(int step);
  void choose_letter(int key);
  bool run_accelerator(uint32_t key);
  void draw_item(DC& dc, int index) const;

  bool pops_up_ = false;
  int accelerator_column_ = 0;  // where their texts begin
  int selected_ = kNone;
  Vector<Item> items_;
  Vector<Accelerator> accelerators_;  // sorted by key
  Menu* previous_ = nullptr;
  Menu* next_ = nullptr;
};

// A menu with the pop-up menus for four levels below it. Whoever adds it to a view, before all that is to lie behind
// the menus, gives the first one its entries and makes it visible.
struct MenuBar {
  MenuBar();

  Menu menus[5];
};
