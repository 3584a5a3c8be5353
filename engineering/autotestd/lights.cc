#include "engineering/autotestd/lights.h"

#include <dlfcn.h>
#include <errno.h>
#include <hardware/lights.h>
#include <hardware_legacy/power.h>
#include <hardware_legacy/vibrator.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <mutex>
#include <string>

#include "engineering/autotestd/daemon_log.h"
#include "engineering/chips/value_file.h"
#include "platform/device.h"

namespace autotestd {
namespace {

constexpr char kKeyboardLed[] = "/sys/class/leds/keyboard-backlight/brightness";
constexpr char kFlash[] = "/sys/class/flash_test/flash_test/flash_value";
constexpr const char* kRgbLeds[] = {"/sys/class/leds/red", "/sys/class/leds/green", "/sys/class/leds/blue"};

enum LightIndex { kBacklight, kKeyboard, kButtons, kLights };
constexpr const char* kLightIds[kLights] = {LIGHT_ID_BACKLIGHT, LIGHT_ID_KEYBOARD, LIGHT_ID_BUTTONS};

std::mutex mutex;  // for these two: the end of the daemon has a thread of its own
const hw_module_t* module;
light_device_t* lights[kLights];  // null for a light that the handset lacks

int setLight(LightIndex index, int brightness) {
  if (index == kBacklight) {
    chips::writeValue(kKeyboardLed, "0\n");
    logWarning("####LIGHT_INDEX_BACKLIGHT off led");
  }
  const unsigned level = brightness & 255;
  light_state_t state = {};
  state.color = 0xFF000000 | level << 16 | level << 8 | level;
  return lights[index]->set_light(lights[index], &state);
}

int setLightOf(const char* name, LightIndex index, int brightness) {
  const std::lock_guard<std::mutex> lock(mutex);
  if (!module || !lights[index]) {
    logError("No %s light device", name);
    return -1;
  }
  const int result = setLight(index, brightness);
  if (result != 0) {
    logWarning("set %s backlight( %d ) Fail(%d)!", name, brightness, result);
    return -1;
  }
  logInfo("set %s backlight( %d ) OK.", name, brightness);
  return 0;
}

}  // namespace

int lightOpen() {
  const std::lock_guard<std::mutex> lock(mutex);
  if (module) {
    logWarning("ligth alread opened!");
    return 0;
  }
  if (const int error = hw_get_module(LIGHTS_HARDWARE_MODULE_ID, &module); error != 0) {
    logError("hw_get_module('%s') error: %d", LIGHTS_HARDWARE_MODULE_ID, error);
    module = nullptr;
    return -1;
  }
  for (int index = 0; index < kLights; ++index) {
    hw_device_t* device = nullptr;
    const bool opened = module->methods->open(module, kLightIds[index], &device) == 0;
    lights[index] = opened ? reinterpret_cast<light_device_t*>(device) : nullptr;
  }
  set_screen_state(1);
  return 0;
}

void lightClose() {
  const std::lock_guard<std::mutex> lock(mutex);
  if (module && module->dso) dlclose(module->dso);
  module = nullptr;
}

int lightSetLCD(int brightness) { return setLightOf("LCD", kBacklight, brightness); }
int lightSetButtons(int brightness) { return setLightOf("buttons", kButtons, brightness); }

int lightSetRgb(int index, bool on) {
  logInfo("lightSetRgb index =%d, brightness = %d", index, on);
  const auto is_there = [](const char* led) { return access(platform::DevicePath(led).c_str(), F_OK) == 0; };
  if (!std::all_of(std::begin(kRgbLeds), std::end(kRgbLeds), is_there)) return -1;
  if (index < 0 || index >= int{std::size(kRgbLeds)}) return 0;
  return chips::writeValue(std::string(kRgbLeds[index]) + "/on_off", on ? "1\n" : "0\n") ? 0 : -1;
}

int vibTurnOn(int seconds) {
  if (vibrator_on(seconds * 1000) < 0) {
    logError("vibrator on error: %s(%d)", strerror(errno), errno);
    return -1;
  }
  logInfo("vibrator on %d s", seconds);
  return 0;
}

int vibTurnOff() { return vibrator_off() < 0 ? -1 : 0; }

int flashlightSetValue(uint8_t value) {
  char text[8];
  snprintf(text, sizeof text, "0x%02x\n", value);
  const int result = chips::writeValue(kFlash, text) ? 0 : -1;
  logInfo("value = 0x%02x,ret = %d", value, result);
  return result;
}

}  // namespace autotestd
