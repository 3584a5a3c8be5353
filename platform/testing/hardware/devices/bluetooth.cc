#include <hardware/bluetooth.h>
#include <stdio.h>

#include <atomic>
#include <thread>

#include "platform/testing/hardware/devices/module.h"
#include "platform/testing/hardware/devices/script.h"

// /script/bluetooth: "device MILLISECONDS ADDRESS RSSI NAME" for each report of a device in a discovery, which takes
// "discovery MILLISECONDS" (1000); "enable silent" for an adapter that never comes on.
namespace platform {
namespace {

bt_callbacks_t* callbacks;
bt_os_callouts_t* callouts;
ModuleThread& thread = *new ModuleThread;  // never destroyed: it may run until the process ends
std::atomic<bool> discovering;

int Init(bt_callbacks_t* program) {
  RecordCall("bluetooth init");
  if (callbacks) return BT_STATUS_DONE;
  callbacks = program;
  thread.Begin();
  std::thread([] { thread.Run(); }).detach();
  return BT_STATUS_SUCCESS;
}

template <int state>
void ReportState(void*) {
  thread.Post(0, [] { callbacks->adapter_state_changed(state); });
}

int Switch(const char* name, void (*report)(void*)) {
  RecordCall("bluetooth %s", name);
  thread.Clear();
  if (ScriptValue("bluetooth", "enable", "") == "silent") return BT_STATUS_SUCCESS;
  // The chip takes a moment, after which its host wakes the module.
  if (callouts) {
    callouts->set_wake_alarm(10, true, report, nullptr);
  } else {
    report(nullptr);
  }
  return BT_STATUS_SUCCESS;
}

void Report(bt_bdaddr_t address, int8_t rssi, std::string name) {
  if (!discovering) return;
  bt_property_t properties[] = {{BT_PROPERTY_BDNAME, static_cast<int>(name.size()), name.data()},
                                {BT_PROPERTY_BDADDR, sizeof address, &address},
                                {BT_PROPERTY_REMOTE_RSSI, sizeof rssi, &rssi}};
  callbacks->device_found(3, properties);
}

void Stopped() {
  if (discovering.exchange(false)) callbacks->discovery_state_changed(BT_DISCOVERY_STOPPED);
}

int StartDiscovery() {
  RecordCall("bluetooth start discovery");
  discovering = true;
  thread.Post(0, [] { callbacks->discovery_state_changed(BT_DISCOVERY_STARTED); });
  for (const std::string& line : ScriptLines("bluetooth")) {
    int delay, rssi, name = 0;
    bt_bdaddr_t address;
    uint8_t* byte = address.address;
    if (sscanf(line.c_str(), "device %d %hhx:%hhx:%hhx:%hhx:%hhx:%hhx %d %n", &delay, byte, byte + 1, byte + 2,
               byte + 3, byte + 4, byte + 5, &rssi, &name) == 8) {
      thread.Post(delay, [=] { Report(address, static_cast<int8_t>(rssi), line.substr(name)); });
    }
  }
  thread.Post(std::stoi(ScriptValue("bluetooth", "discovery", "1000")), Stopped);
  return BT_STATUS_SUCCESS;
}

int CancelDiscovery() {
  RecordCall("bluetooth cancel discovery");
  thread.Post(0, Stopped);
  return BT_STATUS_SUCCESS;
}

int SetProperty(const bt_property_t* property) {
  RecordCall("bluetooth set property %d, %d bytes", property->type, property->len);
  return BT_STATUS_SUCCESS;
}

int SetCallouts(bt_os_callouts_t* program) {
  RecordCall("bluetooth set callouts");
  callouts = program;
  return BT_STATUS_SUCCESS;
}

void Cleanup() {
  thread.End();
  callbacks = nullptr;
  callouts = nullptr;
  RecordCall("bluetooth cleanup");
}

const bt_interface_t bluetooth = {sizeof bluetooth,
                                  Init,
                                  [](bool) { return Switch("enable", ReportState<BT_STATE_ON>); },
                                  [] { return Switch("disable", ReportState<BT_STATE_OFF>); },
                                  Cleanup,
                                  {},
                                  SetProperty,
                                  {},
                                  StartDiscovery,
                                  CancelDiscovery,
                                  {},
                                  SetCallouts};

bluetooth_device_t device = {MakeDevice(), [] { return &bluetooth; }};
hw_module_t module;
const Module registered(BT_HARDWARE_MODULE_ID, &module, [](const std::string&) { return &device.common; });

}  // namespace
}  // namespace platform
