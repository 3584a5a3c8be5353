#pragma once

#include <hardware/hardware.h>
#include <stdint.h>

// The handset's sensors: module "sensors" with its list, device "poll" that switches them.

#define SENSORS_HARDWARE_MODULE_ID "sensors"
#define SENSORS_HARDWARE_POLL "poll"

#ifdef __cplusplus
extern "C" {
#endif

struct sensor_t {
  const char* name;
  const char* vendor;
  int version;
  int handle;
  int type;  // 1 acceleration, 5 light, 8 proximity and so on
  float max_range;
  float resolution;
  float power;
  int32_t min_delay;
  void* reserved[8];
};

struct sensors_module_t {
  struct hw_module_t common;
  int (*get_sensors_list)(struct sensors_module_t* module, const struct sensor_t** list);  // gives their number
};

struct sensors_poll_device_t {
  struct hw_device_t common;
  int (*activate)(struct sensors_poll_device_t* device, int handle, int enabled);        // 0 on success
  int (*set_delay)(struct sensors_poll_device_t* device, int handle, int64_t delay_ns);  // 0 on success
};

#ifdef __cplusplus
}
#endif
