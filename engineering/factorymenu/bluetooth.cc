#include "engineering/factorymenu/bluetooth.h"

namespace factorymenu {

void eng_bt_scan_start() {}
int test_bt_start() { return 0; }
int bt_quick_check() { return 0; }

}  // namespace factorymenu
