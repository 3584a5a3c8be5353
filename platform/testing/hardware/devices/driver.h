#pragma once

#include <functional>
#include <string>

#include "platform/device.h"

// The drivers of the simulated handset. Each device has a file of this folder with one static Driver that answers the
// requests to it:
//   static const Driver fm("/dev/fm", [](int fd, unsigned long request, void* argument) { ...; return 0; });
namespace platform {

struct Driver {
  // 0 or more, or a negative error number. fd is the device's descriptor in the program.
  using Answer = std::function<int(int fd, unsigned long request, void* argument)>;

  // Serves every path that begins with `path`.
  Driver(const std::string& path, Answer answer);
};

}  // namespace platform
