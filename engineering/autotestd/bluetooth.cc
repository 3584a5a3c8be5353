#include <string.h>

#include <algorithm>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/switch.h"
#include "engineering/chips/bluetooth_module.h"
#include "engineering/little_endian.h"

// Command 15: Bluetooth.
namespace autotestd {
namespace {

chips::BluetoothAdapter& adapter = *new chips::BluetoothAdapter(12);  // its module stays loaded

void btAdapterStateChangedCallback(int state) {
  if (state != BT_STATE_OFF && state != BT_STATE_ON) return logError("err State Changed: %d", state);
  logInfo("BT Adapter State Changed: %d", state);
  adapter.setOn(state == BT_STATE_ON);
}

void btDeviceFoundCallback(int count, bt_property_t* properties) {
  logInfo("BT found device, got her (%d)  properties", count);
  const auto device = chips::readBluetoothDevice(count, properties);
  if (!device) return;
  const auto addition = adapter.add(*device);
  if (addition == adapter.kFull) return logInfo("BT inquiry device list was full!");
  const uint8_t* address = device->address.address;
  logInfo("BT inquiry device was %s:%d:%d:%d:%d:%d:%d, RSSI=%d", addition == adapter.kOld ? "OLD" : "NEW", address[0],
          address[1], address[2], address[3], address[4], address[5], device->rssi);
  logInfo("BT totally found (%zu) device(s).", adapter.state().devices.size());
}

void btDiscoveryStateChangedCallback(int state) {
  if (state != BT_DISCOVERY_STARTED && state != BT_DISCOVERY_STOPPED) return;
  const bool runs = state == BT_DISCOVERY_STARTED;
  logInfo("BT Discovery State Changed: BT_DISCOVERY_%s", runs ? "STARTED" : "STOPPED");
  adapter.setSearch(runs ? chips::kSearching : chips::kSearchEnded);
}

bool btHalLoad() {
  if (adapter.module()) return true;
  logInfo("Loading HAL lib + extensions");
  logInfo("HAL library loaded (%s)", strerror(-adapter.load()));
  return adapter.module();
}

bool btInit() {
  static bt_callbacks_t callbacks = {};
  callbacks.size = sizeof callbacks;
  callbacks.adapter_state_changed = btAdapterStateChangedCallback;
  callbacks.device_found = btDeviceFoundCallback;
  callbacks.discovery_state_changed = btDiscoveryStateChangedCallback;
  const auto is_good = [](int status) { return status == BT_STATUS_SUCCESS || status == BT_STATUS_DONE; };
  const int status = adapter.module()->init(&callbacks);
  logInfo("BT init: %d", status);
  return is_good(status) && is_good(adapter.module()->set_os_callouts(&chips::bluetooth_callouts));
}

int btOpen() {
  if (!btHalLoad()) {
    logError("BT load lib Fail");
    return -1;
  }
  if (!btInit()) return -1;
  if (const int status = adapter.module()->enable(false); status != BT_STATUS_SUCCESS) {
    logError("BT enable Fail(%d)!", status);
  }
  return adapter.waitUntil(true) ? 0 : -1;
}

int btClose() {
  if (!adapter.module()) return 0;
  adapter.module()->disable();
  if (adapter.waitUntil(false)) {
    logInfo("BT disable OK");
  } else {
    logError("BT disable Fail(%d)!", -1);
  }
  return 0;
}
Switch bluetooth(btClose);

void btAsyncInquire() {
  if (adapter.state().on) {
    adapter.startSearch();
  } else {
    logError("Device is not available");
  }
}

// The devices found so far; none before a search.
std::vector<chips::BluetoothDevice> btGetInquireResult() {
  const chips::BluetoothState state = adapter.state();
  if (state.search == chips::kNoSearch) {
    logInfo("BT get INQ result failed! sInqStatus = %d", state.search);
    return {};
  }
  logInfo("BT found device num = %zu", state.devices.size());
  return state.devices;
}

// Starts a search if none runs. 0 once it has found a device.
int search() {
  const chips::BluetoothState state = adapter.state();
  if (state.search == chips::kNoSearch) {
    logInfo("BT IRQ:Begin to Search!");
    btAsyncInquire();
    return -1;
  }
  if (!state.devices.empty()) return 0;
  if (state.search == chips::kSearchEnded) {
    logInfo("BT_STATUS_INQUIRE_END with no device found!");
    adapter.setSearch(chips::kNoSearch);
  } else {
    logInfo("BT_STATUS_INQUIRING with no device found now!");
  }
  return -1;
}

int putFirstDevice(std::span<uint8_t> reply, bool with_signal) {
  const std::vector<chips::BluetoothDevice> found = btGetInquireResult();
  if (found.empty()) return -1;
  std::reverse_copy(std::begin(found[0].address.address), std::end(found[0].address.address), reply.begin());
  if (!with_signal) return 6;
  put_le32(&reply[6], static_cast<uint32_t>(found[0].rssi));
  return 10;
}

}  // namespace

int testBT(const Payload& data, std::span<uint8_t> reply) {
  logInfo("BT Test CMD:%d", data[0]);
  switch (data[0]) {
    case 1:
      return bluetooth.on([] { return adapter.state().on ? 0 : btOpen(); });
    case 2:
      return search();
    case 3:
    case 5:
      return putFirstDevice(reply, data[0] == 5);
    case 4:
      return bluetooth.off();
    default:
      return 0;
  }
}

}  // namespace autotestd
