#include <errno.h>
#include <stdint.h>

#include <algorithm>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// The television tuner's control device, /dev/mtv350. /script/tuner: "channel KILOHERTZ" for each frequency with a
// signal.
namespace platform {
namespace {

constexpr int kNoSignal = -55555;

int Answer(int, unsigned long request, void* argument) {
  switch (request) {
    case 0x5200:
      RecordCall("mtv350 on");
      return 0;
    case 0x5201:
      RecordCall("mtv350 off");
      return 0;
    case 0x4004520C: {
      const auto* channel = static_cast<const uint32_t*>(argument);  // its number and its frequency
      RecordCall("mtv350 scan %u %u", channel[0], channel[1]);
      const std::vector<std::string> lines = ScriptLines("tuner");
      return std::count(lines.begin(), lines.end(), "channel " + std::to_string(channel[1])) ? 0 : kNoSignal;
    }
    default:
      return -EINVAL;
  }
}

const Driver tuner("/dev/mtv350", Answer);

}  // namespace
}  // namespace platform
