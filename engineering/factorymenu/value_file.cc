#include "engineering/factorymenu/value_file.h"

#include <cutils/properties.h>
#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include "engineering/factorymenu/menu_log.h"
#include "platform/device.h"

namespace factorymenu {

std::string read_value(const std::string& path) {
  char text[4096];
  const int fd = open(platform::DevicePath(path).c_str(), O_RDONLY | O_CLOEXEC);
  const ssize_t length = fd < 0 ? -1 : read(fd, text, sizeof text);
  if (length < 0) menu_error("%s: read failed", path.c_str());
  if (fd >= 0) close(fd);
  std::string value(text, length < 0 ? 0 : length);
  if (value.ends_with('\n')) value.pop_back();
  return value;
}

int read_number(const std::string& path) { return atoi(read_value(path).c_str()); }

bool write_value(const std::string& path, const std::string& value) {
  const int fd = open(platform::DevicePath(path).c_str(), O_WRONLY | O_CLOEXEC);
  const bool good = fd >= 0 && write(fd, value.data(), value.size()) == static_cast<ssize_t>(value.size());
  if (!good) menu_error("%s: write failed", path.c_str());
  if (fd >= 0) close(fd);
  return good;
}

bool write_value(const std::string& path, int value) { return write_value(path, std::to_string(value)); }

std::string read_property(const char* name) {
  char value[PROPERTY_VALUE_MAX];
  property_get(name, value, "");
  return value;
}

}  // namespace factorymenu
