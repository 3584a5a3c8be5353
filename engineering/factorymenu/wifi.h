#pragma once

#include "engineering/factorymenu/verdict.h"

// The test of Wi-Fi.
namespace factorymenu {

// Starts a scan, on a background thread in the automatic runs. 0 on success.
int eng_wifi_scan_start();
// Any thread, at any time.
void eng_wifi_close();
Verdict test_wifi_start();
// Judges by the last scan, without a screen.
Verdict wifi_quick_check();

}  // namespace factorymenu
