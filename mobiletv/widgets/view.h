#pragma once

#include <stdint.h>

#include "mobiletv/base/object.h"
#include "mobiletv/base/rect.h"
#include "mobiletv/base/vector.h"
#include "mobiletv/drawing/dc.h"
#include "mobiletv/output/window.h"

// What a WindowEvent's code says. A view gets pointer events from 1 to 13 through on_mouse, the others through on_key.
enum EventCode {
  EVENT_MOVE = 1,
  EVENT_DRAG = 2,  // a move with the button held
  EVENT_SCROLL = 3,
  EVENT_LEAVE = 4,  // the pointer is now over another view
  EVENT_PRESS = 5,
  EVENT_RELEASE = 6,
  EVENT_DOUBLE_CLICK = 7,
  EVENT_POINTER_8 = 8,  // 8, 9, 10 and 13 are the application's own
  EVENT_POINTER_9 = 9,
  EVENT_POINTER_10 = 10,
  EVENT_SURFACE_CHANGED = 11,
  EVENT_DISPATCH = 12,    // `object` wants its method dispatch() called
  EVENT_POINTER_13 = 13,  // comes without a place: that of the last event
  EVENT_KEY_DOWN = 14,    // 15 is a key event, too
  EVENT_CHARACTER = 16,
  EVENT_QUIT = 17,
};

// The keys that mean something to the widgets: the argument of an EVENT_KEY_DOWN. That of an EVENT_CHARACTER is a
// UTF-16 unit.
enum KeyCode {
  KEY_BACKSPACE = 0x08,
  KEY_ENTER = 0x0D,
  KEY_ESCAPE = 0x1B,
  KEY_END = 0x23,
  KEY_HOME = 0x24,
  KEY_LEFT = 0x25,
  KEY_UP = 0x26,
  KEY_RIGHT = 0x27,
  KEY_DOWN = 0x28,
  KEY_DELETE = 0x2E,
  KEY_F1 = 0x70,
  KEY_F24 = 0x87,
};
enum Modifier : uint32_t { MODIFIER_SHIFT = 1, MODIFIER_CTRL = 2, MODIFIER_ALT = 4 };

enum ViewFlags : uint32_t {
  // Which side of the parent the view takes; without one, its owner places it.
  DOCK_LEFT = 1,
  DOCK_TOP = 2,
  DOCK_RIGHT = 3,
  DOCK_BOTTOM = 4,
  DOCK_FILL = 5,      // all that is left
  DOCK_CENTER_X = 6,  // in the middle of what is left
  DOCK_CENTER_Y = 7,
  DOCK_MASK = 7,

  VIEW_VISIBLE = 8,
  VIEW_SUNKEN_EDGE = 0x10,  // edges lie around the view's rectangle
  VIEW_RAISED_EDGE = 0x20,
  VIEW_THIN_EDGE = 0x40,
  VIEW_FOCUS_FRAME = 0x80,
  VIEW_ACTIVATABLE = 0x100,   // gets keys only after a press on it (keyboard focus)
  VIEW_NO_CAPTURE = 0x200,    // a press doesn't capture the pointer, a release doesn't free it
  VIEW_SIZER = 0x400,         // followed by a bar with which the user changes its size
  VIEW_CAPTURED = 0x800,      // gets the events of the pointer wherever that is; the frame: the button is held
  VIEW_TRANSPARENT = 0x1000,  // to the pointer
  VIEW_SIZER_DRAGGED = 0x2000,
  VIEW_HOVER = 0x4000,
  VIEW_CUSTOM = 0x10000,         // means something to a derived class
  VIEW_PERCENT = 0x20000,        // dock_size is a percentage of what is left
  VIEW_RELATIVE_RECT = 0x40000,  // rect holds a place in the parent, width and height, until the next layout

  // Of the frame only
  FRAME_REDRAW = 0x80000,
  FRAME_CARET_CHANGED = 0x100000,
};

struct MenuBar;

// A widget. Views form a tree below a frame. Each lies in front of the later ones of the same parent (z-order), and is
// laid out before them. Nobody owns a view through the tree: its owner keeps it as long as its parent. All of this
// belongs to the player's loop thread.
class View : public Object {
 public:
  uint32_t flags = 0;
  int dock_size = 0;   // pixels, or percent; negative: leave that many pixels to others
  int activation = 0;  // the number of the last press that went to the view; the frame: of all
  View* parent = nullptr;
  Vector<View*> children;
  Rect_zorv rect;   // in the frame, as everything here
  Rect_zorv sizer;  // its bar

  void add_child(View& child);  // behind the others
  void add_menu(MenuBar& bar);
  View& root();
  void redraw() { root().flags |= FRAME_REDRAW; }

  virtual void update_layout();
  // The event's place is that in the frame and in this view.
  virtual void on_mouse(const WindowEvent& event);
  virtual int on_key(const WindowEvent& event);  // not 0: it was used
  virtual void on_draw(DC& dc);
  virtual int idle_process(int64_t now);  // current_time(); not 0: something was done

 private:
  struct Target;

  bool visible() const { return flags & VIEW_VISIBLE; }
  void dock(Rect_zorv* room);
  Target find_target(int x, int y) const;
  void on_sizer(const WindowEvent& event);
  void activate();
  void draw_border(DC& dc) const;
};
