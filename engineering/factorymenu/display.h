#pragma once

// Tests of the screen, the touch panel and the keys. Items show a screen of their own, record their result and return
// the verdict. They run on the menu's thread.
namespace factorymenu {

int test_lcd_start();
int test_tp_start();
int test_multitouch_start();
int test_key_start();

}  // namespace factorymenu
