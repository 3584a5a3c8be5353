#pragma once

// The test of Bluetooth.
// Items show a screen of their own, record their result and return the verdict. They run on the menu's thread.
namespace factorymenu {

// One whole scan, on a background thread in the automatic runs.
void eng_bt_scan_start();
int test_bt_start();
// Judges by the last scan, without a screen.
int bt_quick_check();

}  // namespace factorymenu
