#include "engineering/factorymenu/screen.h"

#include <stdarg.h>
#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <thread>

#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/menu_log.h"
#include "engineering/graphics/font.h"
#include "engineering/graphics/input_events.h"

namespace factorymenu {

std::atomic<bool> pass_disabled;

namespace {

constexpr int kMaxRows = 48;

constexpr struct {
  uint8_t red, green, blue;
} kPalette[] = {
    {255, 255, 255}, {255, 0, 0},     {110, 170, 255}, {0, 255, 0}, {255, 255, 0}, {33, 16, 28}, {62, 30, 51},
    {235, 214, 228}, {201, 143, 182}, {17, 9, 14},     {0, 120, 0}, {0, 70, 200},  {190, 0, 0},
};

int row_top(int row) { return graphics::kGlyphHeight * (row - 2) + kBarHeight; }

const struct {
  Key key;
  Verdict verdict;
  const char* name;
} kMeanings[] = {
    {{Key::kButton, kLeftButton}, kPass, "vir pass"},
    {{Key::kButton, kRightButton}, kFail, "key vir fail"},
    {{Key::kButton, kMiddleButton}, kNextOrBack, "key vir next page"},
    {{Key::kHardware, kVolumeDown}, kPass, "keyVD"},
    {{Key::kHardware, kVolumeUp}, kVolumeUpPressed, "keyVU"},
    {{Key::kHardware, kPower}, kFail, "keyP"},
    {{Key::kHardware, kBack}, kNoVerdict, "keybk"},
    {{Key::kVerdict, kPass}, kPass, "test pass"},
    {{Key::kVerdict, kFail}, kFail, "test fail"},
    {{Key::kVerdict, kNoVerdict}, kNoVerdict, "test end"},
};

// Whether the key may end the wait of a screen with these buttons. Only the operator is held to them, not the test.
bool accepts(const Key& key, bool left, bool middle, bool right) {
  if (key == Key{Key::kButton, kLeftButton}) return left && !pass_disabled;
  if (key == Key{Key::kButton, kRightButton}) return right;
  if (key == Key{Key::kButton, kMiddleButton} || key == Key{Key::kHardware, kVolumeUp}) return middle;
  return key != Key{Key::kHardware, kVolumeDown} || !pass_disabled;
}

// Its place is the touch panel's too. A label that is wider has a line for each of its two words.
void draw_button(const char* label, PaletteColour colour, int left) {
  if (!label) return;
  const int width = graphics::button_width(), top = fb_height() - graphics::button_height();
  ui_set_color(colour);
  gfx_fill(left, top, left + width, fb_height());

  const std::string text = label;
  const size_t length = text.size() * graphics::kAsciiWidth > static_cast<size_t>(width) ? text.find(' ') : text.npos;
  std::vector<std::string> lines = {text.substr(0, length)};
  if (length != text.npos) lines.push_back(text.substr(length + 1));
  ui_set_color(kWhite);
  int y = top + (graphics::button_height() - std::ssize(lines) * graphics::kGlyphHeight) / 2 + graphics::kAscent;
  for (const std::string& line : lines) {
    const int line_width = static_cast<int>(line.size()) * graphics::kAsciiWidth;
    graphics::gfx_text(left + (width - line_width) / 2, y, line.c_str());
    y += graphics::kGlyphHeight;
  }
}

}  // namespace

int ui_init() {
  if (graphics::gfx_init() < 0) return -1;
  graphics::input_init();
  menu_log("mmitest fb_w=%d, cols=%d", fb_width(), fb_width() / graphics::kAsciiWidth);
  menu_log("mmitest fb_h=%d, text_rows=%d,text_tp_rows=%d,page_num=%d", fb_height(),
           std::min(fb_height() / kBarHeight, kMaxRows), text_tp_rows(), text_tp_rows());
  std::thread(input_thread, text_tp_rows()).detach();
  return 0;
}

int text_tp_rows() { return std::clamp((fb_height() - fb_height() / 8) / kBarHeight - 1, 1, kMaxRows); }

int last_text_row() { return 1 + (fb_height() - graphics::button_height() - kBarHeight) / graphics::kGlyphHeight; }

void ui_set_color(PaletteColour colour) {
  graphics::gfx_color(kPalette[colour].red, kPalette[colour].green, kPalette[colour].blue, 255);
}

void ui_clear_screen() {
  ui_set_color(kBackground);
  gfx_fill(0, 0, fb_width(), fb_height());
}

void ui_fill_screen(int red, int green, int blue) {
  graphics::gfx_color(red, green, blue, 255);
  gfx_fill(0, 0, fb_width(), fb_height());
}

void ui_show_in_bar(int y, const std::string& text) {
  const std::vector<std::string> lines = graphics::wrap_text(text);
  if (lines.size() == 1) {
    graphics::gfx_text(0, y + 57, text.c_str());
  } else {
    graphics::gfx_text(0, y + 38, lines[0].c_str());
    graphics::gfx_text(0, y + 73, lines[1].c_str());
  }
}

void ui_show_title(const std::string& title) {
  ui_set_color(kTitleBar);
  gfx_fill(0, 0, fb_width(), kBarHeight);
  ui_set_color(kTitleText);
  ui_show_in_bar(0, title);
}

int ui_show_text(int row, int column, const std::string& text) {
  for (const std::string& line : graphics::wrap_text(text)) {
    if (row > last_text_row()) break;
    graphics::gfx_text(graphics::kAsciiWidth * column, row_top(row++) + graphics::kAscent + 1, line.c_str());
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

int ui_print_name(int row, PaletteColour colour, const std::string& text) {
  ui_set_color(colour);
  return ui_show_text(row, 0, text.substr(0, graphics::fitting_size(text)));
}

Verdict ui_show_verdict(int row, bool good) {
  ui_print(row, good ? kGreen : kRed, good ? "test success!" : "test fail!");
  gfx_flip();
  usleep(1'000'000);
  return good ? kPass : kFail;
}

void ui_clear_rows(int row, int count) {
  ui_set_color(kBackground);
  gfx_fill(0, row_top(row), fb_width(), row_top(std::min(row + count, last_text_row() + 1)));
}

void ui_draw_buttons(const char* left, const char* middle, const char* right) {
  const int free = fb_width() - graphics::button_width();
  draw_button(left, kLeftButtonColour, 0);
  draw_button(middle, kMiddleButtonColour, free / 2);
  draw_button(right, kRightButtonColour, free);
}

Verdict ui_handle_button(const char* left, const char* middle, const char* right, const TestWorker& worker) {
  if (auto_testing && (left || middle || right)) middle = "back";
  // Emptied before anything can be answered: the operator by sight of the buttons, the worker at once.
  ui_clear_key_queue();
  ui_draw_buttons(left, middle, right);
  gfx_flip();

  std::atomic<bool> running = true;
  std::thread thread;
  if (worker) thread = std::thread([&] { worker(running); });
  menu_log("mmitest waite key");
  const auto* meaning = std::end(kMeanings);
  while (meaning == std::end(kMeanings)) {
    const Key key = ui_wait_key();
    menu_log("mmitest key=%d", key.value);
    if (!accepts(key, left, middle, right)) continue;
    meaning = std::find_if(std::begin(kMeanings), std::end(kMeanings), [&](auto& known) { return known.key == key; });
  }
  menu_log("mmitest %s solved", meaning->name);
  running = false;
  if (thread.joinable()) thread.join();
  pass_disabled = false;
  return meaning->verdict;
}

}  // namespace factorymenu
