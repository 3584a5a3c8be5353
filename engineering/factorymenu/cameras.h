#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the cameras with the flash, and of the TV tuner.
namespace factorymenu {

Verdict test_fcamera_start();
// With the flash, when that is enabled.
Verdict test_bcamera_start();
Verdict test_mtv_start();

}  // namespace factorymenu
