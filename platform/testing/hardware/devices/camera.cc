#include <algorithm>

#include "platform/testing/hardware/devices/script.h"

// The test hooks of the camera library. /script/camera: "HOOK RESULT" for a hook that fails, "frame SIZE" for fewer
// bytes than a whole picture, which counts up from 0.
namespace {

int Result(const char* hook) { return std::stoi(platform::ScriptValue("camera", hook, "0")); }

}  // namespace

extern "C" int eng_tst_camera_init(int camera) {
  platform::RecordCall("camera %d on", camera);
  return Result("eng_tst_camera_init");
}

extern "C" int eng_tst_camera_deinit() {
  platform::RecordCall("camera off");
  return Result("eng_tst_camera_deinit");
}

int autotest_set_testmode(int a, int b, int c, int sensor, int width, int height) {
  platform::RecordCall("camera test mode %d %d %d %d %d %d", a, b, c, sensor, width, height);
  return Result("autotest_set_testmode");
}

int autotest_cam_from_buf(void** buffer, int size, int* received) {
  platform::RecordCall("camera frame into %d bytes", size);
  *received = std::min(size, std::stoi(platform::ScriptValue("camera", "frame", "614400")));
  for (int index = 0; index < *received; ++index) static_cast<unsigned char*>(*buffer)[index] = index;
  return Result("autotest_cam_from_buf");
}

int autotest_close_testmode() {
  platform::RecordCall("camera test mode off");
  return Result("autotest_close_testmode");
}
