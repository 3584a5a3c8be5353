#include <time.h>

#include <chrono>

#include "platform/testing/hardware/devices/script.h"

// A fake clock, for time that has passed although a test did not wait: /script/steady_clock "ahead SECONDS". Who looks
// at the clock finds his deadline over; who sleeps sleeps on. Back to 0 when that is done: deadlines set meanwhile are
// that much later.
std::chrono::steady_clock::time_point std::chrono::steady_clock::now() noexcept {
  timespec time;
  clock_gettime(CLOCK_MONOTONIC, &time);
  const int ahead = stoi(platform::ScriptValue("steady_clock", "ahead", "0"));
  return time_point(seconds(time.tv_sec + ahead) + nanoseconds(time.tv_nsec));
}
