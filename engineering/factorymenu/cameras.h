#pragma once

// Tests of the cameras with the flash, and of the TV tuner. Items show a screen of their own, record their result and
// return the verdict. They run on the menu's thread.
namespace factorymenu {

int test_fcamera_start();
// Records the back camera and, when it is enabled, the flash.
int test_bcamera_start();
int test_mtv_start();

}  // namespace factorymenu
