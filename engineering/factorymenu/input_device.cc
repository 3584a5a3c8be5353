#include "engineering/factorymenu/input_device.h"

#include <fcntl.h>
#include <linux/input.h>
#include <unistd.h>

#include "engineering/factorymenu/menu_log.h"
#include "platform/device.h"

namespace factorymenu {

std::string input_name(int fd) {
  char name[256] = {};
  if (platform::DeviceRequest(fd, EVIOCGNAME(sizeof name - 1), name) < 0) return "";
  return name;
}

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

int AxisRange::ToPixels(int value, int pixels) const {
  const int64_t span = static_cast<int64_t>(maximum) - minimum;
  return static_cast<int>((static_cast<int64_t>(value) - minimum) * pixels / span);
}

std::optional<AxisRange> axis_range(int fd, int axis) {
  input_absinfo range = {};
  if (platform::DeviceRequest(fd, EVIOCGABS(axis), &range) < 0 || range.maximum <= range.minimum) return std::nullopt;
  return AxisRange{range.minimum, range.maximum};
}

}  // namespace factorymenu
