#pragma once

#include <hardware/bluetooth.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace chips {

// What the module asks of the program: an alarm, one at a time, and wake locks that do nothing.
extern bt_os_callouts_t bluetooth_callouts;

struct BluetoothDevice {
  bt_bdaddr_t address;
  std::string name;
  int rssi = 0;
};

// Nothing without an address.
std::optional<BluetoothDevice> readBluetoothDevice(int count, const bt_property_t* properties);

enum BluetoothSearch { kNoSearch = -4, kSearchEnded = -2, kSearching = -1 };

struct BluetoothState {
  bool on = false;
  BluetoothSearch search = kNoSearch;
  std::vector<BluetoothDevice> devices;
};

// The Bluetooth adapter with what its module has reported. The program's callbacks pass the reports on, from threads
// that may run until the process ends: never destroy it.
class BluetoothAdapter {
 public:
  explicit BluetoothAdapter(size_t most_devices) : most_devices_(most_devices) {}

  int load();  // 0, or the negative error number
  void unload();
  const bt_interface_t* module() const { return module_; }  // null while it is not loaded

  // Forgets the devices and starts to look for others. The module's status.
  int startSearch();
  // False when it runs longer.
  bool waitForSearch(std::chrono::seconds time);
  // Whether the adapter follows its switch within 3 seconds. No search outlives that.
  bool waitUntil(bool on);

  BluetoothState state();
  std::vector<BluetoothDevice> takeDevices();  // and forgets them

  void setOn(bool on);
  void setSearch(BluetoothSearch search);
  enum Addition { kNew, kOld, kFull };
  Addition add(const BluetoothDevice& device);

 private:
  const size_t most_devices_;
  const bt_interface_t* module_ = nullptr;

  std::mutex mutex_;
  std::condition_variable changed_;
  BluetoothState state_;
};

}  // namespace chips
