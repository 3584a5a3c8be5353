#pragma once

#include <hardware/hardware.h>

namespace chips {

// A device of a hardware module, which stays loaded.
template <typename Device>
struct HardwareDevice {
  const hw_module_t* module = nullptr;  // null when the handset lacks it
  Device* device = nullptr;             // null when it could not be opened
  int error = 0;                        // the negative error number then
};

template <typename Device>
HardwareDevice<Device> openHardware(const char* id, const char* name) {
  HardwareDevice<Device> hardware;
  hw_device_t* device = nullptr;
  hardware.error = hw_get_module(id, &hardware.module);
  if (hardware.error != 0) {
    hardware.module = nullptr;
    return hardware;
  }
  hardware.error = hardware.module->methods->open(hardware.module, name, &device);
  if (hardware.error == 0) hardware.device = reinterpret_cast<Device*>(device);
  return hardware;
}

}  // namespace chips
