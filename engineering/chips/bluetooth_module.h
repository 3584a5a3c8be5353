#pragma once

#include <hardware/bluetooth.h>

#include <optional>
#include <string>

// What the Bluetooth module asks of the program that loads it, and how its reports of devices are read.
namespace chips {

// An alarm for the module, one at a time, and wake locks that do nothing.
extern bt_os_callouts_t bluetooth_callouts;

struct BluetoothDevice {
  bt_bdaddr_t address;
  std::string name;
  int rssi = 0;
};

// Nothing without an address.
std::optional<BluetoothDevice> read_bluetooth_device(int count, const bt_property_t* properties);

}  // namespace chips
