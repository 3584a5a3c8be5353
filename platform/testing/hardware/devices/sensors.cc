/*
 * Offers sensors in two ways: a hardware module with a list, switches and delays, and a sensor
 * service with event queues. Both record what is asked of them and take their behaviour from the
 * same script.
 */
#include <hardware/sensors.h>
#include <stdio.h>

#include <deque>

#include "platform/sensor_service.h"
#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// /script/sensors: "sensor HANDLE TYPE NAME" for each sensor; "activate HANDLE RESULT" for one that the module does not
// switch well; "service on" for a sensor service.
namespace platform {
namespace {

int GetList(sensors_module_t*, const sensor_t** list) {
  // Not cleared with the sensors, so a name pointer copied from an earlier list stays valid.
  static std::deque<std::string> names;  // keep their places
  static std::vector<sensor_t> sensors;
  sensors.clear();
  for (const std::string& line : ScriptLines("sensors")) {
    int handle, type, name = 0;
    // %n stores where the name starts and does not count as a match, hence 2. In "sensor 3 8
    // Proximity" that is 11.
    if (sscanf(line.c_str(), "sensor %d %d %n", &handle, &type, &name) != 2) continue;
    names.push_back(line.substr(name));
    sensors.push_back({names.back().c_str(), "", 1, handle, type, 0, 0, 0, 0, {}});
  }
  *list = sensors.data();
  return static_cast<int>(sensors.size());
}

int Activate(sensors_poll_device_t*, int handle, int enabled) {
  RecordCall("sensor %d %s", handle, enabled ? "on" : "off");
  // "activate 3 -1" makes switching sensor 3 give -1, off as well as on; without such a line the
  // result is 0.
  return std::stoi(ScriptValue("sensors", "activate " + std::to_string(handle), "0"));
}

int SetDelay(sensors_poll_device_t*, int handle, int64_t delay_ns) {
  RecordCall("sensor %d every %lld ns", handle, static_cast<long long>(delay_ns));
  return 0;
}

sensors_poll_device_t device = {MakeDevice(), Activate, SetDelay};
sensors_module_t module = {{}, GetList};
const Module registered(SENSORS_HARDWARE_MODULE_ID, &module.common, [](const std::string&) { return &device.common; });

class ScriptedQueue : public SensorEventQueue {
 public:
  int EnableSensor(int handle) override {
    RecordCall("sensor service: %d on", handle);
    return 0;
  }
  int DisableSensor(int handle) override {
    RecordCall("sensor service: %d off", handle);
    return 0;
  }
};

}  // namespace

bool SensorServiceIsRunning() { return ScriptValue("sensors", "service", "") == "on"; }

std::unique_ptr<SensorEventQueue> CreateSensorEventQueue(const char*) {
  if (!SensorServiceIsRunning()) return nullptr;
  return std::make_unique<ScriptedQueue>();
}

// Takes the first scripted sensor of that type, or -1 without one. GetList refills the list it
// shares with the module, so a list fetched earlier must not be used after this.
int DefaultSensor(int type) {
  const sensor_t* list;
  const int count = GetList(nullptr, &list);
  for (int index = 0; index < count; ++index) {
    if (list[index].type == type) return list[index].handle;
  }
  return -1;
}

}  // namespace platform
