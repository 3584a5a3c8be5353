#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the internal memory, the memory card and USB OTG.
namespace factorymenu {

Verdict test_emmc_start();
Verdict test_sdcard_start();
// Without a screen, for the automatic runs.
Verdict sdcard_quick_check();
Verdict test_otg_start();

}  // namespace factorymenu
