#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the vibrator, the lights, the charger and the clock.
namespace factorymenu {

Verdict test_vb_bl_start();
Verdict test_led_start();
Verdict test_charge_start();
Verdict test_rtc_start();

}  // namespace factorymenu
