#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "engineering/factorymenu/verdict.h"
#include "engineering/graphics/graphics.h"

// What the program's screens are made of: a title bar, text rows, and buttons at the bottom. Text row r stands at
// y = 35 r + 10; row 2 is the first below the title bar. Drawing shows with gfx_flip only, except where said.
namespace factorymenu {

using graphics::fb_height;
using graphics::fb_width;
using graphics::gfx_fill;
using graphics::gfx_flip;

enum PaletteColour {
  kWhite,
  kRed,
  kBlue,
  kGreen,
  kYellow,
  kBackground,
  kTitleBar,
  kTitleText,
  kHighlight,
  kHighlightText,
  kLeftButtonColour,
  kMiddleButtonColour,
  kRightButtonColour,
};

// Opens the screen and the input devices and starts the input thread, which needs the configuration. -1 without a
// screen.
int ui_init();

constexpr int kBarHeight = 80;  // of the title and of a menu row
int text_tp_rows();             // the menu rows that fit above the buttons
int last_text_row();            // the last one above the buttons; nothing is written below it

void ui_clear_screen();
void ui_fill_screen(int red, int green, int blue);
void ui_set_color(PaletteColour colour);

// Text in a bar of the screen's width that begins at y, in the current colour: one line, or two when it is long.
void ui_show_in_bar(int y, const std::string& text);
void ui_show_title(const std::string& title);

// Draws the text from that row on, in as many rows as it needs, and returns the row behind it.
int ui_show_text(int row, int column, const std::string& text);
// The same at the left edge, in a colour, formatted as printf does.
int ui_print(int row, PaletteColour colour, const char* format, ...) __attribute__((format(printf, 3, 4)));

// Draws as much of the text as one row holds, and returns the next row: for names that others have given.
int ui_print_name(int row, PaletteColour colour, const std::string& text);

// Says in a row how a test ended, and stays for a second so that it can be read. Returns kPass or kFail.
Verdict ui_show_verdict(int row, bool good);

void ui_clear_rows(int row, int count);

// Draws the buttons whose labels are given: green on the left, blue in the middle, red on the right.
void ui_draw_buttons(const char* left, const char* middle, const char* right);

// A test's own thread. It ends soon after `running` drops, and may end the wait itself with post_test_key.
using TestWorker = std::function<void(const std::atomic<bool>& running)>;

// Shows the buttons and the screen, runs the worker, if any, and waits without a limit for the next key that the screen
// accepts. Returns its verdict when the worker has ended. In an automatic run the middle button is "back".
Verdict ui_handle_button(const char* left, const char* middle, const char* right, const TestWorker& worker = {});

// The operator cannot pass the test yet. Set by test items and their workers, cleared by the next verdict.
extern std::atomic<bool> pass_disabled;

}  // namespace factorymenu
