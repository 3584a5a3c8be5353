#include "engineering/factorymenu/input_device.h"

#include <fcntl.h>

#include "engineering/factorymenu/menu_log.h"

namespace factorymenu {

int get_sensor_name(const std::string& pattern) {
  const int device = graphics::open_input_device(
      O_RDONLY | O_NONBLOCK, [&](const std::string& name) { return name.find(pattern) != name.npos; });
  if (device >= 0) menu_log("open '%s' OK", input_name(device).c_str());
  return device;
}

}  // namespace factorymenu
