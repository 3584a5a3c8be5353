#include "engineering/factorymenu/key_queue.h"

#include <condition_variable>
#include <deque>
#include <mutex>

#include "engineering/factorymenu/graphics/input_events.h"
#include "engineering/factorymenu/touch_keys.h"

namespace factorymenu {
namespace {

constexpr size_t kMaxKeys = 256;

std::mutex mutex;
std::condition_variable& key_came = *new std::condition_variable;  // never destroyed: threads wait until the end
std::deque<Key> keys;
bool touch_counts;  // a finger is down that came while this screen waited

Key take_key() {
  const Key key = keys.front();
  keys.pop_front();
  return key;
}

// With the mutex held.
void add_key(const Key& key) {
  if (keys.size() < kMaxKeys) keys.push_back(key);
  key_came.notify_one();
}

void queue_key(const Key& key) {
  std::lock_guard<std::mutex> lock(mutex);
  add_key(key);
}

// Turns the movement of a trackball into keys, one for more than three steps in one direction.
void convert_trackball(input_event* event) {
  static int sum = 0;
  if (event->type == EV_REL && event->code == REL_Y) {
    sum += event->value;
    if (sum >= -3 && sum <= 3) return;
    event->type = EV_KEY;
    event->code = sum > 0 ? KEY_DOWN : KEY_UP;
    event->value = 1;
  }
  if (event->type != EV_SYN && event->type != EV_REL) sum = 0;
}

}  // namespace

std::optional<Key> ui_wait_key(std::chrono::steady_clock::time_point deadline) {
  std::unique_lock<std::mutex> lock(mutex);
  if (!key_came.wait_until(lock, deadline, [] { return !keys.empty(); })) return std::nullopt;
  return take_key();
}

Key ui_wait_key() {
  std::unique_lock<std::mutex> lock(mutex);
  key_came.wait(lock, [] { return !keys.empty(); });
  return take_key();
}

void ui_clear_key_queue() {
  std::lock_guard<std::mutex> lock(mutex);
  keys.clear();
  touch_counts = false;
}

void begin_touch() {
  std::lock_guard<std::mutex> lock(mutex);
  touch_counts = true;
}

void end_touch(const std::optional<Key>& key) {
  std::lock_guard<std::mutex> lock(mutex);
  std::erase_if(keys, [](const Key& queued) { return queued.kind != Key::kVerdict; });
  if (touch_counts && key) add_key(*key);
  touch_counts = false;
}

void post_test_key(Verdict verdict) { queue_key({Key::kVerdict, verdict}); }

void input_thread(int rows) {
  TouchKeys touch(rows);
  while (true) {
    input_event event;
    const int device = graphics::input_get_event(&event, false);
    touch.Handle(device, event);
    convert_trackball(&event);
    // A press or a repeat; a release is no decision.
    if (event.type == EV_KEY && event.code <= KEY_MAX && event.value > 0) queue_key({Key::kHardware, event.code});
  }
}

}  // namespace factorymenu
