#include "base/cycle_timer.h"

#include <time.h>

#include <algorithm>

#include "base/log_message.h"

int64_t GetCurrentTimeNanos() {
  timespec ts;
  if (clock_gettime(CLOCK_REALTIME, &ts) != 0) {
    RawLog(LOG_FATAL, __FILE__, __LINE__, "Check %s failed: %s", "clock_gettime(CLOCK_REALTIME, &ts) == 0",
           "Failed to read real-time clock.");
  }
  return int64_t{ts.tv_sec} * 1'000'000'000 + ts.tv_nsec;
}

int64_t CycleTimer::SinceStart() const {
  return start_ >= 1 ? std::max<int64_t>(GetCurrentTimeNanos() - start_, 0) : 0;
}

void CycleTimer::Stop() {
  total_ += SinceStart();
  start_ = 0;
}
