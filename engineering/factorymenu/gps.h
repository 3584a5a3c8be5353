#pragma once

// The test of the satellite receiver.
// Items show a screen of their own, record their result and return the verdict. They run on the menu's thread.
namespace factorymenu {

// Starts the receiver for the automatic runs too, on a thread of its own. 0 on success.
int gpsOpen();
void gpsClose();
int test_gps_start();
// Judges by the last report, without a screen.
int gps_quick_check();

}  // namespace factorymenu
