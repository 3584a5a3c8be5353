#include "base/low_level_call_once.h"

#include <errno.h>
#include <sched.h>
#include <time.h>

#include <algorithm>

namespace {

enum OnceState : uint32_t {
  kIdle = 0,
  kRunning = 0x65C2937B,
  kRunningWithWaiters = 0x05A308D2,
  kDone = 0x3F2D8AB0,
};

// Waits longer from pass to pass, up to 17 ms, and for a random time, so that the waiters don't wake together.
void BackOff(int pass) {
  static std::atomic<uint64_t> random{0};
  const int saved_errno = errno;
  if (pass == 1) {
    sched_yield();
  } else if (pass > 1) {
    // An update lost to another thread does no harm.
    const uint64_t next = random.load(std::memory_order_relaxed) * 0x5DEECE66D + 0xB;
    random.store(next, std::memory_order_relaxed);
    timespec pause = {};
    pause.tv_nsec = (next << 16) >> (44 - std::min(pass, 32) / 8);
    nanosleep(&pause, nullptr);
  }
  errno = saved_errno;
}

}  // namespace

void LowLevelCallOnce(OnceWord* word, void (*initializer)(void*), void* argument) {
  for (int pass = 0;; ++pass) {
    uint32_t state = word->load(std::memory_order_acquire);
    if (state == kDone) return;
    if (state == kIdle) {
      if (word->compare_exchange_strong(state, kRunning)) {
        initializer(argument);
        word->store(kDone);
        return;
      }
    } else if (state == kRunning) {
      word->compare_exchange_strong(state, kRunningWithWaiters);
    } else {
      BackOff(pass);
    }
  }
}
