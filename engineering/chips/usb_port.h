#pragma once

#include <optional>
#include <string>

// The USB port, which a cable can make a host (OTG).
namespace chips {

inline const std::string kUsbController = "/sys/devices/20200000.usb/";  // the folder of its values

bool supportsUsbHost();

// The level of the ID line, which a host's cable pulls "low" and leaves "high" otherwise; something else while the
// driver has none. Nothing when it cannot be read.
std::optional<std::string> usbIdLine();

// Whether the driver obeys.
bool disableUsbHost();
bool powerUsbPort(bool on);

}  // namespace chips
