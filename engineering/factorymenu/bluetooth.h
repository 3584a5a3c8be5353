#pragma once

#include "engineering/factorymenu/verdict.h"

// The test of Bluetooth.
namespace factorymenu {

// One whole scan, on a background thread in the automatic runs.
void eng_bt_scan_start();
Verdict test_bt_start();
// Judges by the last scan, without a screen.
Verdict bt_quick_check();

}  // namespace factorymenu
