#include <errno.h>
#include <linux/ioctl.h>
#include <stdio.h>

#include <string>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// The kernel's hardware test driver. /script/autotst: "REQUEST OFFSET VALUE" for a byte of the record that the request
// gives back, "REQUEST fail" for one that fails, the numbers in hexadecimal. Each call is recorded with its record, or
// with the plain number that stands in its place: "autotst C0084111 05 00 00 00 00 00 00 00".
namespace platform {
namespace {

constexpr unsigned long kPlainRequests = 0x40044130;  // up to ...32

int Answer(int, unsigned long request, void* argument) {
  char name[16];
  snprintf(name, sizeof name, "%08lX", request);
  if (request - kPlainRequests <= 2) {
    RecordCall("autotst %s %lX", name, reinterpret_cast<unsigned long>(argument));
  } else {
    auto* record = static_cast<uint8_t*>(argument);
    std::string bytes;
    for (size_t index = 0; index < _IOC_SIZE(request); ++index) {
      char digits[4];
      snprintf(digits, sizeof digits, " %02X", record[index]);
      bytes += digits;
    }
    RecordCall("autotst %s%s", name, bytes.c_str());
    for (const std::string& line : ScriptLines("autotst")) {
      unsigned offset, value;
      if (line.starts_with(name) && sscanf(line.c_str() + 8, "%x %x", &offset, &value) == 2) record[offset] = value;
    }
  }
  return ScriptValue("autotst", name, "") == "fail" ? -EIO : 0;
}

const Driver autotst("/dev/autotst", Answer);

}  // namespace
}  // namespace platform
