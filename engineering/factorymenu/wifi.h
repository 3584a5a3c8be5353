#pragma once

// The test of Wi-Fi.
// Items show a screen of their own, record their result and return the verdict. They run on the menu's thread.
namespace factorymenu {

// Starts a scan, on a background thread in the automatic runs. 0 on success.
int eng_wifi_scan_start();
// Any thread, at any time.
void eng_wifi_close();
int test_wifi_start();
// Judges by the last scan, without a screen.
int wifi_quick_check();

}  // namespace factorymenu
