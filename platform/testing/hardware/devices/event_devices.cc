#include <errno.h>
#include <linux/input.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// /script/eventN describes /dev/input/eventN: "name NAME", and "axis CODE MINIMUM MAXIMUM" for each absolute axis.
namespace platform {

static const Driver event_devices("/dev/input/event", [](int fd, unsigned long request, void* argument) {
  // The descriptor is one of the pipes in the device's folder.
  std::error_code ignored;
  const auto pipe = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(fd), ignored);
  const std::string device = pipe.parent_path().filename();
  if (_IOC_TYPE(request) != 'E') return -EINVAL;
  if (_IOC_NR(request) == _IOC_NR(EVIOCGNAME(0))) {
    const std::string name = ScriptValue(device, "name", "");
    const size_t length = std::min<size_t>(name.size() + 1, _IOC_SIZE(request));
    memcpy(argument, name.c_str(), length);
    return static_cast<int>(length);
  }
  const int axis = _IOC_NR(request) - _IOC_NR(EVIOCGABS(0));
  if (axis < 0 || axis > ABS_MAX) return -EINVAL;
  auto* range = static_cast<input_absinfo*>(argument);
  *range = {};  // as the kernel answers for an axis that the device lacks
  const std::string limits = ScriptValue(device, "axis " + std::to_string(axis), "0 0");
  sscanf(limits.c_str(), "%d %d", &range->minimum, &range->maximum);
  return 0;
});

}  // namespace platform
