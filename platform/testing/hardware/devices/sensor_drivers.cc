#include <errno.h>
#include <stdint.h>
#include <stdio.h>
#include <string.h>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// The control devices of the acceleration sensor, /dev/lis3dh_acc, and of the light and proximity sensors,
// /dev/ltr_558als and /dev/epl2182_pls. /script/acceleration: "axes X Y Z", what is felt now.
namespace platform {
namespace {

int AnswerAcceleration(int, unsigned long request, void* argument) {
  switch (request) {
    case 0x40044D02:
      RecordCall("acceleration sensor %s", *static_cast<int32_t*>(argument) ? "on" : "off");
      return 0;
    case 0x40044D16: {
      auto* axes = static_cast<int32_t*>(argument);
      return sscanf(ScriptValue("acceleration", "axes", "").c_str(), "%d %d %d", axes, axes + 1, axes + 2) == 3 ? 0
                                                                                                                : -EIO;
    }
    case 0x80204DFF:
      strcpy(static_cast<char*>(argument), "lis3dh");
      return 0;
    default:
      return -EINVAL;
  }
}

int AnswerLight(int, unsigned long request, void* argument) {
  if (request != 0x40041C03 && request != 0x40041C04) return -EINVAL;
  RecordCall("%s sensor %s", request == 0x40041C04 ? "light" : "proximity",
             *static_cast<int32_t*>(argument) ? "on" : "off");
  return 0;
}

const Driver acceleration("/dev/lis3dh_acc", AnswerAcceleration);
const Driver light("/dev/ltr_558als", AnswerLight), other_light("/dev/epl2182_pls", AnswerLight);

}  // namespace
}  // namespace platform
