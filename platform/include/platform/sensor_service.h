#pragma once

#include <memory>

// A client of the handset's sensor service, which shares the sensors out among programs.
namespace platform {

bool SensorServiceIsRunning();

class SensorEventQueue {
 public:
  virtual ~SensorEventQueue() = default;
  virtual int EnableSensor(int handle) = 0;  // 0 on success
  virtual int DisableSensor(int handle) = 0;
};

// Empty without the service.
std::unique_ptr<SensorEventQueue> CreateSensorEventQueue(const char* client);

// The handle of the service's default sensor of that type, or -1.
int DefaultSensor(int type);

}  // namespace platform
