#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the screen, the touch panel and the keys.
namespace factorymenu {

Verdict test_lcd_start();
Verdict test_tp_start();
Verdict test_multitouch_start();
Verdict test_key_start();

}  // namespace factorymenu
