#include "platform/sensor_service.h"

// The service speaks to C++ clients of the handset's own build only: to this system there is none, and the sensors are
// driven through their hardware module.
bool platform::SensorServiceIsRunning() { return false; }
std::unique_ptr<platform::SensorEventQueue> platform::CreateSensorEventQueue(const char*) { return nullptr; }
int platform::DefaultSensor(int) { return -1; }
