#include "engineering/factorymenu/display.h"

#include <unistd.h>

#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"

namespace factorymenu {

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

int test_tp_start() { return 0; }
int test_multitouch_start() { return 0; }
int test_key_start() { return 0; }

}  // namespace factorymenu
