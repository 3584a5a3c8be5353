#include "engineering/factorymenu/power.h"

#include <unistd.h>

#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"
#include "engineering/factorymenu/value_file.h"

namespace factorymenu {

int test_vb_bl_start() {
  const std::string lcd = "/sys/class/backlight/ovsa_backlight/", keys = "/sys/class/leds/keyboard-backlight/";
  const int lcd_max = read_number(lcd + "max_brightness"), key_max = read_number(keys + "max_brightness");
  menu_log("mmitest key_max=%d, lcd_max=%d", key_max, lcd_max);

  ui_clear_screen();
  ui_show_title("> vibrator & backlight");
  int row = ui_print(2, kTitleText, "attention to changes of the backlight brightness");
  row = ui_print(row, kTitleText, "vibrator start");
  gfx_flip();
  write_value("/sys/class/timed_output/vibrator/enable", 2500);
  for (int step = 0; step < 5; ++step) {
    write_value(lcd + "brightness", lcd_max >> step);
    write_value(keys + "brightness", key_max >> step);
    usleep(500'000);
  }
  ui_print(row, kGreen, "vibrator end");
  write_value(lcd + "brightness", lcd_max);
  write_value(keys + "brightness", 0);

  const int verdict = ui_handle_button("success", nullptr, "fail");
  set_test_result(kBacklight, verdict);
  set_test_result(kVibrator, verdict);
  return verdict;
}

int test_led_start() { return 0; }
int test_charge_start() { return 0; }
int test_rtc_start() { return 0; }

}  // namespace factorymenu
