#include "engineering/factorymenu/gps.h"

namespace factorymenu {

int gpsOpen() { return 0; }
void gpsClose() {}
int test_gps_start() { return 0; }
int gps_quick_check() { return 0; }

}  // namespace factorymenu
