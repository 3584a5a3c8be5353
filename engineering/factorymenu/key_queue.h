#pragma once

#include <chrono>
#include <optional>

// The one queue in which all decisions arrive: hardware keys, taps, and the verdicts of test threads. Any thread.
namespace factorymenu {

// Linux key codes with a meaning here, and the codes of the touched places. Menu rows are the codes from 1 up.
enum Key {
  kLeftButton = 105,
  kRightButton = 106,
  kMiddleButton = 107,
  kVolumeDown = 114,
  kVolumeUp = 115,
  kPower = 116,
  kBack = 158,
};

// The oldest key; nothing when the deadline passes without one.
std::optional<int> ui_wait_key(std::chrono::steady_clock::time_point deadline);
int ui_wait_key();  // without a limit

void ui_clear_key_queue();
// Drops what the operator has pressed, and keeps the verdicts of tests.
void drop_pressed_keys();

// Ends the wait of a test's screen: 1 passes it, 2 fails it, 0 leaves it without a verdict.
void post_test_key(int verdict);

// Reads the input devices for ever. Taps become the keys of the buttons and of `rows` menu rows.
void input_thread(int rows);

}  // namespace factorymenu
