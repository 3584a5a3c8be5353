#include "engineering/factorymenu/sensors.h"

namespace factorymenu {

void sensor_start() {}
int test_gsensor_start() { return 0; }
int test_lsensor_start() { return 0; }
int test_fingersensor_start() { return 0; }

}  // namespace factorymenu
