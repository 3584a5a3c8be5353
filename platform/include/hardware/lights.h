#pragma once

#include <hardware/hardware.h>

// The handset's lights: module "lights", one device for each light, opened by the light's id.

#define LIGHTS_HARDWARE_MODULE_ID "lights"
#define LIGHT_ID_BACKLIGHT "backlight"
#define LIGHT_ID_KEYBOARD "keyboard"
#define LIGHT_ID_BUTTONS "buttons"

#ifdef __cplusplus
extern "C" {
#endif

struct light_state_t {
  unsigned int color;  // alpha, red, green, blue from the top byte down
  int flash_mode;
  int flash_on_ms;
  int flash_off_ms;
  int brightness_mode;
};

struct light_device_t {
  struct hw_device_t common;
  int (*set_light)(struct light_device_t* device, const struct light_state_t* state);  // 0 on success
};

#ifdef __cplusplus
}
#endif
