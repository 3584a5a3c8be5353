#pragma once

#include <linux/input.h>

#include <bitset>
#include <optional>

namespace graphics {

// The keys by which an operator answers one question after the other. A key that is held down repeats (autorepeat), but
// answers only the question during which it was pressed. One thread at a time.
class KeyPresses {
 public:
  // Begins the next question.
  void Forget() { pressed_.reset(); }

  // The key that the event presses or repeats, if there is one. A trackball presses "up" and "down".
  std::optional<int> Take(const input_event& event);

 private:
  std::bitset<KEY_CNT> pressed_;  // since the question began
  int trackball_ = 0;             // its steps since the last press
};

}  // namespace graphics
