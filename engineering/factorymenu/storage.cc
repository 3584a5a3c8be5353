#include "engineering/factorymenu/storage.h"

namespace factorymenu {

int test_emmc_start() { return 0; }
int test_sdcard_start() { return 0; }
int sdcard_quick_check() { return 0; }
int test_otg_start() { return 0; }

}  // namespace factorymenu
