#pragma once

// Tests of the sensors.
// Items show a screen of their own, record their result and return the verdict. They run on the menu's thread.
namespace factorymenu {

// Loads the sensors' hardware module.
void sensor_start();
int test_gsensor_start();
int test_lsensor_start();
int test_fingersensor_start();

}  // namespace factorymenu
