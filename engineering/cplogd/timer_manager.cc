#include "engineering/cplogd/timer_manager.h"

#include <algorithm>
#include <utility>

#include "engineering/cplogd/daemon_log.h"

namespace cplogd {
namespace {

constexpr long kNanosecondsPerSecond = 1'000'000'000;

bool is_later(const timespec& a, const timespec& b) {
  return a.tv_sec != b.tv_sec ? a.tv_sec > b.tv_sec : a.tv_nsec > b.tv_nsec;
}

bool read_clock(unsigned milliseconds_ahead, timespec* time) {
  if (clock_gettime(CLOCK_BOOTTIME, time) != 0) {
    err_log("clock_gettime CLOCK_BOOTTIME error");
    return false;
  }
  time->tv_sec += milliseconds_ahead / 1000;
  time->tv_nsec += milliseconds_ahead % 1000 * 1'000'000;
  if (time->tv_nsec >= kNanosecondsPerSecond) {
    time->tv_nsec -= kNanosecondsPerSecond;
    ++time->tv_sec;
  }
  return true;
}

}  // namespace

TimerManager::TimerHandle TimerManager::add_timer(unsigned milliseconds, timer_callback callback) {
  timespec expiry;
  if (!read_clock(milliseconds, &expiry)) return 0;
  insert({++last_handle_, expiry, std::move(callback)});
  return last_handle_;
}

int TimerManager::set_timer(TimerHandle handle, unsigned milliseconds) {
  const auto timer = find(handle);
  timespec expiry;
  if (timer == timers_.end() || !read_clock(milliseconds, &expiry)) return -1;
  Timer moved = std::move(*timer);
  timers_.erase(timer);
  moved.expiry = expiry;
  insert(std::move(moved));
  return 0;
}

void TimerManager::delete_timer(TimerHandle handle) {
  const auto timer = find(handle);
  if (timer != timers_.end()) timers_.erase(timer);
}

int TimerManager::get_timeout() const {
  timespec now;
  if (timers_.empty() || !read_clock(0, &now)) return -1;
  const timespec& expiry = timers_.front().expiry;
  const int64_t wait =
      (int64_t{expiry.tv_sec} - now.tv_sec) * 1000 + (int64_t{expiry.tv_nsec} - now.tv_nsec) / 1'000'000;
  return static_cast<int>(std::clamp<int64_t>(wait, 0, INT32_MAX));
}

void TimerManager::process() {
  // The clock is read for each timer: one that a callback adds with no wait is due in this pass.
  timespec now;
  while (!timers_.empty() && read_clock(0, &now) && !is_later(timers_.front().expiry, now)) {
    const timer_callback callback = std::move(timers_.front().callback);
    timers_.pop_front();
    callback();
  }
}

std::list<TimerManager::Timer>::iterator TimerManager::find(TimerHandle handle) {
  return std::find_if(timers_.begin(), timers_.end(), [&](const Timer& timer) { return timer.handle == handle; });
}

void TimerManager::insert(Timer timer) {
  const auto next = std::find_if(timers_.begin(), timers_.end(),
                                 [&](const Timer& other) { return is_later(other.expiry, timer.expiry); });
  timers_.insert(next, std::move(timer));
}

}  // namespace cplogd
