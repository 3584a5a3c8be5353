#pragma once

#include <hardware/bluetooth.h>
#include <hardware/gps.h>

#include <optional>
#include <string>
#include <vector>

// What the modules of the radios ask of the program that loads them, and how what they report is read.
namespace chips {

// Runs the function on a thread of its own with that name. Modules take it as their create_thread.
pthread_t create_thread(const char* name, void (*start)(void*), void* argument);

// An alarm for the Bluetooth module, one at a time, and wake locks that do nothing.
extern bt_os_callouts_t bluetooth_callouts;

struct BluetoothDevice {
  bt_bdaddr_t address;
  std::string name;
  int rssi = 0;
};

// Nothing without an address.
std::optional<BluetoothDevice> read_bluetooth_device(int count, const bt_property_t* properties);

// The signal-to-noise ratio of each satellite, in whole dB from 0 to 255.
std::vector<int> signal_ratios(const GpsSvStatus& status);

}  // namespace chips
