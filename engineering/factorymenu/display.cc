#include "engineering/factorymenu/display.h"

#include <unistd.h>

#include <algorithm>

#include "engineering/factorymenu/key_queue.h"
#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"

namespace factorymenu {
namespace {

// Returns the row behind the last one.
int show_keys() {
  int row = 4;
  for (const KeyInfo& key : key_info) row = ui_print(row, key.pressed ? kGreen : kRed, "%s", key.label.c_str());
  gfx_flip();
  return row;
}

bool all_keys_pressed() {
  return std::all_of(key_info.begin(), key_info.end(), [](const KeyInfo& key) { return key.pressed; });
}

}  // namespace

int test_lcd_start() {
  ui_clear_screen();
  constexpr int kColours[][3] = {{255, 255, 255}, {0, 0, 0}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
  for (const auto& [red, green, blue] : kColours) {
    ui_fill_screen(red, green, blue);
    gfx_flip();
    usleep(500'000);
  }
  ui_clear_screen();
  ui_show_title("> test lcd");
  const int row = ui_print(2, kWhite, "test finished!!!");
  ui_print(row, kGreen, "Do you see five colors:white,black,red,green & blue?");
  const int verdict = ui_handle_button("success", nullptr, "fail");
  set_test_result(kLcd, verdict);
  return verdict;
}

int test_key_start() {
  menu_log("mmitest start");
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  ui_clear_screen();
  ui_show_title("> test key");
  ui_print(2, kGreen, "please click the following buttons respectively:");
  for (KeyInfo& key : key_info) key.pressed = false;
  ui_clear_key_queue();

  int row = show_keys();
  while (!all_keys_pressed()) {
    const std::optional<int> pressed = ui_wait_key(deadline);
    if (!pressed) break;
    menu_log("mmitest key = %d", *pressed);
    for (KeyInfo& key : key_info) key.pressed = key.pressed || key.key == *pressed;
    row = show_keys();
  }
  menu_log("mmitest key over");
  const int verdict = ui_show_verdict(row + 1, !key_info.empty() && all_keys_pressed());
  set_test_result(kKeys, verdict);
  return verdict;
}

}  // namespace factorymenu
