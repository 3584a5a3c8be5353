#pragma once

#include <stdint.h>

// The wall clock: nanoseconds since 1970. Ends the process when the clock cannot be read.
int64_t GetCurrentTimeNanos();

// A stopwatch that adds up the times between Start and Stop. For one thread.
class CycleTimer {
 public:
  void Start() { start_ = GetCurrentTimeNanos(); }
  // Does nothing to a timer that is not running. A clock that was set back in between adds nothing.
  void Stop();
  // The time so far, also of a timer that is running.
  double ElapsedSeconds() const { return (total_ + SinceStart()) / 1e9; }

 private:
  int64_t SinceStart() const;

  int64_t start_ = 0;  // 0 while the timer is stopped
  int64_t total_ = 0;
};
