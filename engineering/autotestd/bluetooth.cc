#include <string.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/chips/bluetooth_module.h"
#include "engineering/chips/hardware_device.h"
#include "engineering/little_endian.h"

// Command 15: Bluetooth.
namespace autotestd {
namespace {

constexpr size_t kMaxDevices = 12;

enum InquiryStatus { kIdle = -4, kStopped = -2, kRunning = -1 };

const bt_interface_t* bluetooth;  // stays loaded

// What the module's threads report. They may wake `changed` until the process ends: it is never destroyed.
std::mutex mutex;
std::condition_variable& changed = *new std::condition_variable;
int adapter_state = BT_STATE_OFF;
InquiryStatus inquiry_status = kIdle;
std::vector<chips::BluetoothDevice> devices;

void btAdapterStateChangedCallback(int state) {
  if (state != BT_STATE_OFF && state != BT_STATE_ON) return log_error("err State Changed: %d", state);
  log_info("BT Adapter State Changed: %d", state);
  std::lock_guard<std::mutex> lock(mutex);
  adapter_state = state;
  changed.notify_all();
}

void btDeviceFoundCallback(int count, bt_property_t* properties) {
  log_info("BT found device, got her (%d)  properties", count);
  const auto device = chips::read_bluetooth_device(count, properties);
  if (!device) return;
  const uint8_t* address = device->address.address;
  std::lock_guard<std::mutex> lock(mutex);
  if (devices.size() == kMaxDevices) return log_info("BT inquiry device list was full!");
  const bool is_old = std::any_of(devices.begin(), devices.end(), [&](const chips::BluetoothDevice& other) {
    return memcmp(&other.address, address, sizeof other.address) == 0;
  });
  log_info("BT inquiry device was %s:%d:%d:%d:%d:%d:%d, RSSI=%d", is_old ? "OLD" : "NEW", address[0], address[1],
           address[2], address[3], address[4], address[5], device->rssi);
  if (!is_old) devices.push_back(*device);
  log_info("BT totally found (%zu) device(s).", devices.size());
}

void btDiscoveryStateChangedCallback(int state) {
  if (state != BT_DISCOVERY_STARTED && state != BT_DISCOVERY_STOPPED) return;
  const bool runs = state == BT_DISCOVERY_STARTED;
  log_info("BT Discovery State Changed: BT_DISCOVERY_%s", runs ? "STARTED" : "STOPPED");
  std::lock_guard<std::mutex> lock(mutex);
  inquiry_status = runs ? kRunning : kStopped;
}

int btGetState() {
  std::lock_guard<std::mutex> lock(mutex);
  return adapter_state;
}

// Whether the adapter follows. No search outlives the switch.
bool wait_for_state(int state) {
  std::unique_lock<std::mutex> lock(mutex);
  inquiry_status = kIdle;
  return changed.wait_for(lock, std::chrono::seconds(3), [state] { return adapter_state == state; });
}

bool btHalLoad() {
  if (bluetooth) return true;
  log_info("Loading HAL lib + extensions");
  const auto hardware = chips::open_hardware<bluetooth_device_t>(BT_HARDWARE_MODULE_ID, BT_HARDWARE_MODULE_ID);
  if (hardware.device) bluetooth = hardware.device->get_bluetooth_interface();
  log_info("HAL library loaded (%s)", strerror(-hardware.error));
  return bluetooth;
}

bool btInit() {
  static bt_callbacks_t callbacks = {};
  callbacks.size = sizeof callbacks;
  callbacks.adapter_state_changed = btAdapterStateChangedCallback;
  callbacks.device_found = btDeviceFoundCallback;
  callbacks.discovery_state_changed = btDiscoveryStateChangedCallback;
  const auto is_good = [](int status) { return status == BT_STATUS_SUCCESS || status == BT_STATUS_DONE; };
  const int status = bluetooth->init(&callbacks);
  log_info("BT init: %d", status);
  return is_good(status) && is_good(bluetooth->set_os_callouts(&chips::bluetooth_callouts));
}

int btOpen() {
  if (!btHalLoad()) {
    log_error("BT load lib Fail");
    return -1;
  }
  if (!btInit()) return -1;
  {
    std::lock_guard<std::mutex> lock(mutex);
    devices.clear();
  }
  if (const int status = bluetooth->enable(false); status != BT_STATUS_SUCCESS) {
    log_error("BT enable Fail(%d)!", status);
  }
  return wait_for_state(BT_STATE_ON) ? 0 : -1;
}

int btClose() {
  if (!bluetooth) return -1;
  bluetooth->disable();
  if (!wait_for_state(BT_STATE_OFF)) {
    log_error("BT disable Fail(%d)!", -1);
    return -1;
  }
  log_info("BT disable OK");
  return 0;
}

int btAsyncInquire() {
  std::unique_lock<std::mutex> lock(mutex);
  if (adapter_state != BT_STATE_ON) {
    log_error("Device is not available");
    return -1;
  }
  devices.clear();
  inquiry_status = kRunning;  // before the module says so, or the next request would start a second one
  lock.unlock();
  if (bluetooth->start_discovery() == BT_STATUS_SUCCESS) return 0;
  lock.lock();
  inquiry_status = kIdle;
  return -1;
}

// The devices found so far; none before a search.
std::vector<chips::BluetoothDevice> btGetInquireResult() {
  std::lock_guard<std::mutex> lock(mutex);
  if (inquiry_status == kIdle) {
    log_info("BT get INQ result failed! sInqStatus = %d", inquiry_status);
    return {};
  }
  log_info("BT found device num = %zu", devices.size());
  return devices;
}

// Starts a search if none runs. 0 once it has found a device.
int search() {
  std::unique_lock<std::mutex> lock(mutex);
  if (inquiry_status == kIdle) {
    lock.unlock();
    log_info("BT IRQ:Begin to Search!");
    btAsyncInquire();
    return -1;
  }
  if (!devices.empty()) return 0;
  if (inquiry_status == kStopped) {
    log_info("BT_STATUS_INQUIRE_END with no device found!");
    inquiry_status = kIdle;
  } else {
    log_info("BT_STATUS_INQUIRING with no device found now!");
  }
  return -1;
}

int put_first_device(std::span<uint8_t> reply, bool with_signal) {
  const std::vector<chips::BluetoothDevice> found = btGetInquireResult();
  if (found.empty()) return -1;
  std::reverse_copy(std::begin(found[0].address.address), std::end(found[0].address.address), reply.begin());
  if (!with_signal) return 6;
  put_le32(&reply[6], static_cast<uint32_t>(found[0].rssi));
  return 10;
}

}  // namespace

int testBT(const Payload& data, std::span<uint8_t> reply) {
  log_info("BT Test CMD:%d", data[0]);
  switch (data[0]) {
    case 1:
      return btGetState() == BT_STATE_ON ? 0 : btOpen();
    case 2:
      return search();
    case 3:
    case 5:
      return put_first_device(reply, data[0] == 5);
    case 4:
      btClose();
      return 0;
    default:
      return 0;
  }
}

}  // namespace autotestd
