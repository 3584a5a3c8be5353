#include "engineering/factorymenu/screen.h"

#include <stdarg.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <thread>

#include "engineering/factorymenu/graphics/font.h"
#include "engineering/factorymenu/graphics/input_events.h"
#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/menu_log.h"

namespace factorymenu {

std::atomic<bool> auto_testing, pass_disabled, touch_test_mode, cali_screen;

namespace {

constexpr int kBarHeight = 80;  // of the title and of a menu row
constexpr int kMaxRows = 48;
constexpr int kMaxColumns = 63;

constexpr struct {
  uint8_t red, green, blue;
} kPalette[] = {
    {255, 255, 255}, {0, 0, 0},       {255, 0, 0},  {0, 0, 255},     {0, 255, 0},     {255, 255, 0},
    {33, 16, 28},    {255, 255, 255}, {62, 30, 51}, {235, 214, 228}, {201, 143, 182}, {17, 9, 14},
};

int row_top(int row) { return kGlyphHeight * (row - 2) + kBarHeight; }

// Whether the button's key ends the wait of a screen with these buttons.
bool accepts(int key, bool left, bool middle, bool right) {
  switch (key) {
    case kLeftButton:
      return left && !pass_disabled && !touch_test_mode && !cali_screen;
    case kRightButton:
      return right && !touch_test_mode;
    case kMiddleButton:
      return middle && !touch_test_mode;
    case kVolumeUp:
      return middle;
    case kVolumeDown:
      return !pass_disabled;
    default:
      return key == kPower || key == kBack;
  }
}

const struct {
  int key;
  Verdict verdict;
  const char* name;
} kVerdicts[] = {
    {kLeftButton, kPass, "vir pass"},
    {kRightButton, kFail, "key vir fail"},
    {kMiddleButton, kNextOrBack, "key vir next page"},
    {kVolumeDown, kPass, "keyVD"},
    {kVolumeUp, kVolumeUpPressed, "keyVU"},
    {kPower, kFail, "keyP"},
    {kBack, kNoVerdict, "keybk"},
};

}  // namespace

int ui_init() {
  if (gfx_init() < 0) return -1;
  input_init();
  menu_log("mmitest fb_w=%d, cols=%d", fb_width(), text_cols());
  menu_log("mmitest fb_h=%d, text_rows=%d,text_tp_rows=%d,page_num=%d", fb_height(),
           std::min(fb_height() / kBarHeight, kMaxRows), text_tp_rows(), text_tp_rows());
  std::thread(input_thread, text_tp_rows()).detach();
  return 0;
}

int text_tp_rows() { return std::clamp((fb_height() - fb_height() / 8) / kBarHeight - 1, 1, kMaxRows); }
int text_cols() { return std::min(fb_width() / kAsciiWidth, kMaxColumns); }

void ui_set_color(int palette_colour) {
  const auto& colour = kPalette[palette_colour >= 0 && palette_colour < int{std::size(kPalette)} ? palette_colour : 1];
  gfx_color(colour.red, colour.green, colour.blue, 255);
}

void ui_clear_screen() {
  ui_set_color(kBackground);
  gfx_fill(0, 0, fb_width(), fb_height());
}

void ui_fill_screen(int red, int green, int blue) {
  gfx_color(red, green, blue, 255);
  gfx_fill(0, 0, fb_width(), fb_height());
}

void ui_show_title(const std::string& title) {
  ui_set_color(kTitleBar);
  gfx_fill(0, 0, fb_width(), kBarHeight);
  ui_set_color(kTitleText);
  gfx_text(0, 57, title.c_str());
}

int ui_show_text(int row, int column, const std::string& text) {
  for (const std::string& piece : wrap_text(text)) {
    gfx_text(kAsciiWidth * column, row_top(row++) + kAscent + 1, piece.c_str());
  }
  return row;
}

int ui_print(int row, PaletteColour colour, const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  ui_set_color(colour);
  return ui_show_text(row, 0, text);
}

int ui_show_verdict(int row, bool good) {
  ui_print(row, good ? kGreen : kRed, good ? "test success!" : "test fail!");
  gfx_flip();
  usleep(1'000'000);
  return good ? kPass : kFail;
}

void ui_clear_rows(int row, int count) {
  ui_set_color(kBackground);
  gfx_fill(0, row_top(row), fb_width(), row_top(row + count));
}

void ui_draw_buttons(const char* left, const char* middle, const char* right) {
  const int width = fb_width(), height = fb_height();
  const int size = height / 8, half = height / 16;
  const auto draw = [&](const char* label, PaletteColour colour, int x1, int x2, int label_x) {
    if (!label) return;
    ui_set_color(colour);
    gfx_fill(x1, height - size, x2, height);
    ui_set_color(kWhite);
    gfx_text(label_x, height + 17 - half, label);
  };
  const size_t length = middle ? strlen(middle) : 0;
  draw(left, kGreen, 0, size, half - 29);
  draw(middle, kBlue, width / 2 - half, width / 2 + half, width / 2 - (length == 15 ? 72 : length == 9 ? 43 : 29));
  draw(right, kRed, width - size, width, width + half - size - 29);
}

int ui_handle_button(const char* left, const char* middle, const char* right, const TestWorker& worker) {
  if (auto_testing && (left || middle || right)) middle = "back";
  // Emptied before anything can be answered: the operator by sight of the buttons, the worker at once.
  ui_clear_key_queue();
  ui_draw_buttons(left, middle, right);
  gfx_flip();

  std::atomic<bool> running = true;
  std::thread thread;
  if (worker) thread = std::thread([&] { worker(running); });
  menu_log("mmitest waite key");
  int key;
  do {
    key = ui_wait_key();
    menu_log("mmitest key=%d", key);
  } while (!accepts(key, left, middle, right));
  const auto* accepted =
      std::find_if(std::begin(kVerdicts), std::end(kVerdicts), [key](auto& v) { return v.key == key; });
  menu_log("mmitest %s solved", accepted->name);
  running = false;
  if (thread.joinable()) thread.join();
  pass_disabled = false;
  return accepted->verdict;
}

}  // namespace factorymenu
