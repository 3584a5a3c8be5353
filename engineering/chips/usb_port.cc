#include "engineering/chips/usb_port.h"

#include "engineering/chips/value_file.h"

namespace chips {

bool supports_usb_host() {
  return read_value("/sys/bus/platform/drivers/dwc_otg/is_support_otg").value_or("").starts_with('1');
}

std::optional<std::string> usb_id_line() {
  const auto level = read_value(kUsbController + "otg_status", 4);
  return level == "hign" ? "high" : level;  // drivers write both
}

bool disable_usb_host() {
  const std::string value = kUsbController + "host_enable";
  return write_value(value, "disable\n") && read_value(value, 8) == "disabled";
}

bool power_usb_port(bool on) { return write_value(kUsbController + "vbus_control", on ? "on\n" : "off\n"); }

}  // namespace chips
