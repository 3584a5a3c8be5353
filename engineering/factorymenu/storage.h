#pragma once

// Tests of the internal memory, the memory card and USB OTG. Items show a screen of their own, record their result and
// return the verdict. They run on the menu's thread.
namespace factorymenu {

int test_emmc_start();
int test_sdcard_start();
// Without a screen, for the automatic runs.
int sdcard_quick_check();
int test_otg_start();

}  // namespace factorymenu
