#pragma once

#include <time.h>

#include <cstdint>
#include <functional>
#include <list>

namespace cplogd {

// The timers of the event loop, earliest first. Expiries are boot times: they keep counting while the handset sleeps.
// Loop thread only.
class TimerManager {
 public:
  using timer_callback = std::function<void()>;
  // Names one timer for as long as the process runs; 0 is none.
  using TimerHandle = uint64_t;

  // Calls back once, after that many milliseconds. 0 when the clock cannot be read. The callback may add and delete
  // timers; one that is due already runs in the same pass.
  TimerHandle add_timer(unsigned milliseconds, timer_callback callback);
  // Starts the wait anew. -1 when the timer has fired or was deleted.
  int set_timer(TimerHandle timer, unsigned milliseconds);
  // A timer that has fired already, or none, is no fault.
  void delete_timer(TimerHandle timer);

  // Milliseconds until the earliest expiry, at least 0; -1 when there is no timer.
  int get_timeout() const;
  void process();

 private:
  struct Timer {
    TimerHandle handle;
    timespec expiry;
    timer_callback callback;
  };
  std::list<Timer>::iterator find(TimerHandle handle);
  void insert(Timer timer);

  std::list<Timer> timers_;
  TimerHandle last_handle_ = 0;
};

}  // namespace cplogd
