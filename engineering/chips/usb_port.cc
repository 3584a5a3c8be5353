#include "engineering/chips/usb_port.h"

#include "engineering/chips/value_file.h"

namespace chips {

bool supportsUsbHost() {
  return readValue("/sys/bus/platform/drivers/dwc_otg/is_support_otg").value_or("").starts_with('1');
}

std::optional<std::string> usbIdLine() {
  const auto level = readValue(kUsbController + "otg_status", 4);
  return level == "hign" ? "high" : level;  // drivers write both
}

bool disableUsbHost() {
  const std::string value = kUsbController + "host_enable";
  return writeValue(value, "disable\n") && readValue(value, 8) == "disabled";
}

bool powerUsbPort(bool on) { return writeValue(kUsbController + "vbus_control", on ? "on\n" : "off\n"); }

}  // namespace chips
