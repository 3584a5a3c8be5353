#include <errno.h>
#include <hardware/hardware.h>

#include "platform/sensor_service.h"

int hw_get_module(const char*, const hw_module_t** module) {
  *module = nullptr;
  return -ENOENT;
}

bool platform::SensorServiceIsRunning() { return false; }
std::unique_ptr<platform::SensorEventQueue> platform::CreateSensorEventQueue(const char*) { return nullptr; }
int platform::DefaultSensor(int) { return -1; }
