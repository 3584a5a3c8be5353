#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the sensors.
namespace factorymenu {

// Loads the sensors' hardware module.
void sensor_start();
Verdict test_gsensor_start();
Verdict test_lsensor_start();
Verdict test_fingersensor_start();

}  // namespace factorymenu
