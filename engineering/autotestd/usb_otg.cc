#include "engineering/autotestd/usb_otg.h"

#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/value_file.h"

namespace autotestd {
namespace {

constexpr char kSupport[] = "/sys/bus/platform/drivers/dwc_otg/is_support_otg";
constexpr char kHost[] = "/sys/devices/20200000.usb/host_enable";
constexpr char kId[] = "/sys/devices/20200000.usb/otg_status";
constexpr char kVbus[] = "/sys/devices/20200000.usb/vbus_control";

bool otg_is_support() {
  const bool supported = read_value(kSupport, 2).value_or("").starts_with('1');
  log_info("otg is %ssupport", supported ? "" : "not ");
  return supported;
}

}  // namespace

int otgDisable() {
  if (!otg_is_support() || !write_value(kHost, "disable\n")) return -1;
  return read_value(kHost, 8) == "disabled" ? 0 : -1;
}

int otgIdStatus() {
  if (!otg_is_support()) return -1;
  const std::optional<std::string> status = read_value(kId, 4);
  if (!status) return -1;
  log_info("otg_status = %s", status->c_str());
  return *status == "high" || *status == "hign" ? 1 : 0;  // drivers write both
}

int otgVbusOpen() { return otg_is_support() && write_value(kVbus, "on\n") ? 0 : -1; }
int otgVbusClose() { return otg_is_support() && write_value(kVbus, "off\n") ? 0 : -1; }

}  // namespace autotestd
