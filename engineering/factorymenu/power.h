#pragma once

// Tests of the vibrator, the lights, the charger and the clock. Items show a screen of their own, record their result
// and return the verdict. They run on the menu's thread.
namespace factorymenu {

// Records the vibrator and the backlight.
int test_vb_bl_start();
int test_led_start();
int test_charge_start();
int test_rtc_start();

}  // namespace factorymenu
