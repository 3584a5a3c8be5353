#include <stdlib.h>
#include <time.h>
#include <unistd.h>

#include "platform/testing/hardware/devices/script.h"

// Waits that a test need not sit through: /script/clock "faster N" divides by N what started programs sleep, though not
// the test itself; 0 holds them until that changes. The time of day and deadlines stay as they are.
namespace {

const bool in_program = getenv("HANDSET_ROOT") != nullptr;

void Sleep(long long microseconds) {
  const timespec time = {static_cast<time_t>(microseconds / 1'000'000),
                         static_cast<long>(microseconds % 1'000'000 * 1000)};
  nanosleep(&time, nullptr);
}

}  // namespace

int usleep(useconds_t microseconds) {
  int speed = 1;
  while (in_program && (speed = std::stoi(platform::ScriptValue("clock", "faster", "1"))) == 0) Sleep(5000);
  Sleep(microseconds / speed);
  return 0;
}

unsigned sleep(unsigned seconds) {
  for (unsigned second = 0; second < seconds; ++second) usleep(1'000'000);
  return 0;
}
