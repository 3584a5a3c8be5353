/*
 * Registers a lights module that opens a device for each light by name and records the colours set
 * on it.
 */
#include <hardware/lights.h>

#include <map>

#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// Each light records its colour: "light backlight FFC8C8C8".
namespace platform {
namespace {

struct Light {
  light_device_t device;
  std::string id;
};

int SetLight(light_device_t* device, const light_state_t* state) {
  // The device is the first member of Light, so both have the same address.
  RecordCall("light %s %08X", reinterpret_cast<Light*>(device)->id.c_str(), state->color);
  return 0;
}

hw_device_t* Open(const std::string& id) {
  static auto* lights = new std::map<std::string, Light>;
  if (!IsPresent(id)) return nullptr;
  // Map entries do not move, so devices opened earlier stay valid.
  Light& light = (*lights)[id];
  light = {{MakeDevice(), SetLight}, id};
  return &light.device.common;
}

hw_module_t module;
const Module registered(LIGHTS_HARDWARE_MODULE_ID, &module, Open);

}  // namespace
}  // namespace platform
