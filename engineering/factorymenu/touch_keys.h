#pragma once

#include <linux/input.h>

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engineering/factorymenu/input_device.h"
#include "engineering/factorymenu/key_queue.h"

namespace factorymenu {

// A place on the screen that is a key when it is tapped, in pixels.
struct VirtualKey {
  Key key;
  int x, y;  // its centre
  int width, height;
};

// The keys of a line in the form that handsets use for theirs, groups of "0x01:code:x:y:width:height". Groups that
// begin with another word are skipped, and so is an incomplete one.
std::vector<VirtualKey> parse_virtual_keys(const std::string& line);

// Turns taps on the touch panels into keys: the board's own, `rows` menu rows, and the three buttons at the bottom.
// Used by the input thread only.
class TouchKeys {
 public:
  explicit TouchKeys(int rows) : rows_(rows) {}

  // Takes an event of the device in. The end of a tap puts the key at that place into the queue.
  void Handle(int device, const input_event& event);

 private:
  // Panels report one finger or several, with or without numbered tracks; the first one counts.
  struct Panel {
    AxisRange x_range, y_range;
    std::vector<VirtualKey> keys;
    int x = 0, y = 0;
    bool x_seen = false, y_seen = false, report_seen = false, tracking_seen = false;  // in this frame
    int slot = 0, tracked_slot = 0;
    int fingers = 0;
    int last_tracking = -1;
    bool down = false;
  };

  std::optional<Panel> Open(int device) const;
  static void Move(Panel* panel, const input_event& event);
  static bool IsTouch(const Panel& panel);
  static bool IsRelease(const Panel& panel);
  static std::optional<Key> KeyAt(const Panel& panel);
  static void EndFrame(Panel* panel);

  int rows_;
  std::map<int, std::optional<Panel>> panels_;  // by descriptor; empty for devices of other kinds
};

}  // namespace factorymenu
