#pragma once

#include <atomic>
#include <chrono>
#include <optional>

#include "engineering/factorymenu/verdict.h"

// The one queue in which all decisions arrive: hardware keys, taps, and the verdicts of test threads. Any thread.
namespace factorymenu {

// The keys that mean something in every screen, by their Linux codes.
enum HardwareKey { kVolumeDown = 114, kVolumeUp = 115, kPower = 116, kBack = 158 };

// The buttons at the bottom of the screen, with the numbers that the log has for them.
enum Button { kLeftButton = 105, kRightButton = 106, kMiddleButton = 107 };

struct Key {
  enum Kind { kHardware, kButton, kMenuRow, kVerdict };
  Kind kind;
  int value;  // a Linux key code, a Button, a row from 1 up, or a Verdict

  bool operator==(const Key&) const = default;
};

// The oldest key; nothing when the deadline passes without one.
std::optional<Key> ui_wait_key(std::chrono::steady_clock::time_point deadline);
Key ui_wait_key();  // without a limit

// Nobody sees a screen and answers it faster. Two taps on the same place follow each other in less.
constexpr std::chrono::milliseconds kFastestAnswer(400);

// An automatic run is in progress: one test follows the other without a menu in between.
extern std::atomic<bool> auto_testing;

// Begins the wait of a new screen: what came before was not meant for it, nor is a key or a finger that is still down.
// Nor, in an automatic run, is what comes down at once: the second of two taps.
void ui_clear_key_queue();

// A finger comes down, and goes up again from a key or from none. Only its own key is left then of what the operator
// has pressed.
void begin_touch();
void end_touch(const std::optional<Key>& key);

// Ends the wait of a test's screen.
void post_test_key(Verdict verdict);

// Reads the input devices for ever. Taps become the keys of the buttons and of `rows` menu rows.
void input_thread(int rows);

}  // namespace factorymenu
