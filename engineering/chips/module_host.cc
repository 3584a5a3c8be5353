#include "engineering/chips/module_host.h"

#include <signal.h>
#include <string.h>
#include <time.h>

#include <algorithm>
#include <mutex>
#include <thread>

namespace chips {
namespace {

struct Alarm {
  void (*callback)(void* data);
  void* data;
};
std::mutex mutex;
Alarm pending;

// Of the kernel's timer, on a thread of its own.
void ring(sigval) {
  std::unique_lock<std::mutex> lock(mutex);
  const Alarm alarm = pending;
  lock.unlock();
  alarm.callback(alarm.data);
}

bool set_wake_alarm(uint64_t delay_ms, bool, void (*callback)(void* data), void* data) {
  static timer_t timer;
  static const bool has_timer = [] {
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD;
    event.sigev_notify_function = ring;
    return timer_create(CLOCK_MONOTONIC, &event, &timer) == 0;
  }();
  std::lock_guard<std::mutex> lock(mutex);
  pending = {callback, data};
  delay_ms = std::max<uint64_t>(delay_ms, 1);  // none at all would switch the timer off
  itimerspec time = {};
  time.it_value = {static_cast<time_t>(delay_ms / 1000), static_cast<long>(delay_ms % 1000 * 1'000'000)};
  return has_timer && timer_settime(timer, 0, &time, nullptr) == 0;
}

}  // namespace

pthread_t create_thread(const char* name, void (*start)(void*), void* argument) {
  std::thread thread(start, argument);
  const pthread_t id = thread.native_handle();
  pthread_setname_np(id, std::string(name).substr(0, 15).c_str());
  thread.detach();
  return id;
}

bt_os_callouts_t bluetooth_callouts = {sizeof bluetooth_callouts, set_wake_alarm, [](const char*) { return 0; },
                                       [](const char*) { return 0; }};

std::optional<BluetoothDevice> read_bluetooth_device(int count, const bt_property_t* properties) {
  constexpr int kLongestName = 248;
  BluetoothDevice device;
  bool has_address = false;
  for (const bt_property_t* property = properties; property < properties + count; ++property) {
    const auto* value = static_cast<const char*>(property->val);
    if (property->type == BT_PROPERTY_BDNAME) {
      device.name.assign(value, strnlen(value, std::clamp(property->len, 0, kLongestName)));
    } else if (property->type == BT_PROPERTY_BDADDR && property->len == sizeof device.address) {
      memcpy(&device.address, value, sizeof device.address);
      has_address = true;
    } else if (property->type == BT_PROPERTY_REMOTE_RSSI && property->len > 0) {
      device.rssi = static_cast<int8_t>(*value);
    }
  }
  return has_address ? std::optional(device) : std::nullopt;
}

std::vector<int> signal_ratios(const GpsSvStatus& status) {
  std::vector<int> ratios;
  for (int index = 0; index < std::min(status.num_svs, GPS_MAX_SVS); ++index) {
    const float ratio = status.sv_list[index].snr;
    ratios.push_back(ratio > 0 ? static_cast<int>(std::min(ratio, 255.0f)) : 0);
  }
  return ratios;
}

}  // namespace chips
