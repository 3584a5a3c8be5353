#include "engineering/factorymenu/input_device.h"

#include <fcntl.h>
#include <unistd.h>

#include "engineering/factorymenu/menu_log.h"
#include "platform/device.h"

namespace factorymenu {

int get_sensor_name(const std::string& pattern) {
  for (int number = 0; number <= 9; ++number) {
    const std::string device = "/dev/input/event" + std::to_string(number);
    const int fd = open(platform::DevicePath(device).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (fd < 0) {
      menu_error("stat '%s' error!", device.c_str());
      if (errno == ENOENT) return -1;
      continue;
    }
    if (input_name(fd).find(pattern) != std::string::npos) {
      menu_log("open '%s' OK", device.c_str());
      return fd;
    }
    close(fd);
  }
  return -1;
}

}  // namespace factorymenu
