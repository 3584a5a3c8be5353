#pragma once

#include <stdint.h>
#include <time.h>

// In milliseconds, by the monotonic clock that the whole player goes by. Nobody sets it: the handset gets the time of
// day from its network at any moment, and pictures would stop or race until they are in time again.
inline int64_t current_time() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1000000;
}
