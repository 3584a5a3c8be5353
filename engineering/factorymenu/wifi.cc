#include "engineering/factorymenu/wifi.h"

namespace factorymenu {

int eng_wifi_scan_start() { return 0; }
void eng_wifi_close() {}
int test_wifi_start() { return 0; }
int wifi_quick_check() { return 0; }

}  // namespace factorymenu
