#include "engineering/chips/bluetooth_module.h"

#include <string.h>

#include <algorithm>
#include <thread>
#include <utility>

#include "engineering/chips/hardware_device.h"

namespace chips {
namespace {

std::mutex mutex;
std::condition_variable& alarm_set = *new std::condition_variable;  // never destroyed: alarms may wait until the end
int last_alarm;

// Each alarm is a thread that waits for its time, or for the next alarm, which replaces it.
bool setWakeAlarm(uint64_t delay_ms, bool, void (*callback)(void* data), void* data) {
  std::lock_guard<std::mutex> lock(mutex);
  const int number = ++last_alarm;
  alarm_set.notify_all();
  std::thread([=] {
    std::unique_lock<std::mutex> lock(mutex);
    const auto is_replaced = [number] { return last_alarm != number; };
    if (alarm_set.wait_for(lock, std::chrono::milliseconds(delay_ms), is_replaced)) return;
    lock.unlock();
    callback(data);
  }).detach();
  return true;
}

}  // namespace

bt_os_callouts_t bluetooth_callouts = {sizeof bluetooth_callouts, setWakeAlarm, [](const char*) { return 0; },
                                       [](const char*) { return 0; }};

std::optional<BluetoothDevice> readBluetoothDevice(int count, const bt_property_t* properties) {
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

int BluetoothAdapter::load() {
  const auto hardware = openHardware<bluetooth_device_t>(BT_HARDWARE_MODULE_ID, BT_HARDWARE_MODULE_ID);
  if (hardware.device) module_ = hardware.device->get_bluetooth_interface();
  return hardware.error;
}

void BluetoothAdapter::unload() {
  module_->cleanup();
  module_ = nullptr;
  setOn(false);
}

int BluetoothAdapter::startSearch() {
  takeDevices();
  setSearch(kSearching);  // before the module says so, or the next request would start a second one
  const int status = module_->start_discovery();
  if (status != BT_STATUS_SUCCESS) setSearch(kNoSearch);
  return status;
}

bool BluetoothAdapter::waitForSearch(std::chrono::seconds time) {
  std::unique_lock<std::mutex> lock(mutex_);
  return changed_.wait_for(lock, time, [this] { return state_.search != kSearching; });
}

bool BluetoothAdapter::waitUntil(bool on) {
  std::unique_lock<std::mutex> lock(mutex_);
  state_.search = kNoSearch;
  return changed_.wait_for(lock, std::chrono::seconds(3), [&] { return state_.on == on; });
}

BluetoothState BluetoothAdapter::state() {
  std::lock_guard<std::mutex> lock(mutex_);
  return state_;
}

std::vector<BluetoothDevice> BluetoothAdapter::takeDevices() {
  std::lock_guard<std::mutex> lock(mutex_);
  return std::exchange(state_.devices, {});
}

void BluetoothAdapter::setOn(bool on) {
  std::lock_guard<std::mutex> lock(mutex_);
  state_.on = on;
  changed_.notify_all();
}

void BluetoothAdapter::setSearch(BluetoothSearch search) {
  std::lock_guard<std::mutex> lock(mutex_);
  state_.search = search;
  changed_.notify_all();
}

BluetoothAdapter::Addition BluetoothAdapter::add(const BluetoothDevice& device) {
  std::lock_guard<std::mutex> lock(mutex_);
  if (state_.devices.size() == most_devices_) return kFull;
  for (const BluetoothDevice& other : state_.devices) {
    if (memcmp(&other.address, &device.address, sizeof device.address) == 0) return kOld;
  }
  state_.devices.push_back(device);
  return kNew;
}

}  // namespace chips
