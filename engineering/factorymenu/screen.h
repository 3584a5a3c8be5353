#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "engineering/factorymenu/graphics/graphics.h"

// What test screens are made of. Text row r stands at y = 35 r + 10; row 2 is the first below the title bar. Drawing
// shows with gfx_flip only, except where said.
namespace factorymenu {

using namespace graphics;

enum PaletteColour {
  kWhite = 0,
  kRed = 2,
  kBlue = 3,
  kGreen = 4,
  kYellow = 5,
  kBackground = 6,
  kTitleBar = 8,
  kTitleText = 9,
  kHighlight = 10,
  kHighlightText = 11,
};

// Opens the screen and the input devices and starts the input thread. -1 without a screen.
int ui_init();

int text_tp_rows();  // the menu rows that fit above the buttons
int text_cols();     // the characters that fit in one

void ui_clear_screen();
void ui_fill_screen(int red, int green, int blue);
void ui_show_title(const std::string& title);
void ui_set_color(int palette_colour);

// Draws the text from that row on, in as many rows as it needs, and returns the row behind it.
int ui_show_text(int row, int column, const std::string& text);
// The same at the left edge, in a colour, formatted as printf does.
int ui_print(int row, PaletteColour colour, const char* format, ...) __attribute__((format(printf, 3, 4)));

// Says in a row how a test ended, and stays for a second so that it can be read. Returns kPass or kFail.
int ui_show_verdict(int row, bool good);

void ui_clear_rows(int row, int count);

// Draws the buttons whose labels are given: green on the left, blue in the middle, red on the right.
void ui_draw_buttons(const char* left, const char* middle, const char* right);

// What an item or a wait for the operator ends with.
enum Verdict { kNoVerdict = 0, kPass = 1, kFail = 2, kNextOrBack = 4, kVolumeUpPressed = 5 };

// A test's own thread. It ends soon after `running` drops, and may end the wait itself with post_test_key.
using TestWorker = std::function<void(const std::atomic<bool>& running)>;

// Shows the buttons and the screen, runs the worker, if any, and waits without a limit for the next key that the screen
// accepts. Returns its verdict when the worker has ended.
int ui_handle_button(const char* left, const char* middle, const char* right, const TestWorker& worker = {});

// What ui_handle_button obeys; test items and their workers set these.
extern std::atomic<bool> auto_testing;     // an automatic run: the middle button is "back"
extern std::atomic<bool> pass_disabled;    // no pass until the test allows it; cleared by the next verdict
extern std::atomic<bool> touch_test_mode;  // the test owns the whole screen: taps on the buttons are none
extern std::atomic<bool> cali_screen;      // the left button is none

}  // namespace factorymenu
