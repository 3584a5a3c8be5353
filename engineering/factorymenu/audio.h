#pragma once

// Tests of the audio paths and the FM radio. Items show a screen of their own, record their result and return the
// verdict. They run on the menu's thread.
namespace factorymenu {

int test_mainloop_start();
int test_assisloop_start();
int test_receiver_start();
int test_headset_start();
int test_fm_start();

}  // namespace factorymenu
