#include "engineering/factorymenu/value_file.h"

#include <stdlib.h>

#include "engineering/chips/value_file.h"
#include "engineering/factorymenu/menu_log.h"

namespace factorymenu {

std::string read_value(const std::string& path) {
  const auto value = chips::readValue(path, 4096);
  if (!value) menu_error("%s: read failed", path.c_str());
  return value.value_or("");
}

int read_number(const std::string& path) { return atoi(read_value(path).c_str()); }

bool write_value(const std::string& path, const std::string& value) {
  const bool good = chips::writeValue(path, value);
  if (!good) menu_error("%s: write failed", path.c_str());
  return good;
}

bool write_value(const std::string& path, int value) { return write_value(path, std::to_string(value)); }

}  // namespace factorymenu
