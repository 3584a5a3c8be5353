#include <stdlib.h>
#include <time.h>
#include <unistd.h>

#include "platform/testing/hardware/devices/script.h"

// Waits that a test need not sit through: /script/clock "faster N" divides by N what started programs sleep, though not
// the test itself. The time of day and deadlines stay as they are.
int usleep(useconds_t microseconds) {
  static const bool in_program = getenv("HANDSET_ROOT") != nullptr;
  const int speed = in_program ? std::stoi(platform::ScriptValue("clock", "faster", "1")) : 1;
  const long long nanoseconds = 1000LL * microseconds / speed;
  const timespec time = {static_cast<time_t>(nanoseconds / 1'000'000'000),
                         static_cast<long>(nanoseconds % 1'000'000'000)};
  return nanosleep(&time, nullptr);
}

unsigned sleep(unsigned seconds) {
  for (unsigned second = 0; second < seconds; ++second) usleep(1'000'000);
  return 0;
}
