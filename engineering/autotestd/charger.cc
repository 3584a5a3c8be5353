#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/switch.h"
#include "engineering/chips/value_file.h"

// Command 18: charging and its current.
namespace autotestd {
namespace {

constexpr char kStopCharge[] = "/sys/class/power_supply/battery/stop_charge";
constexpr char kRealTimeCurrent[] = "/sys/class/power_supply/battery/real_time_current";
constexpr char kFguCurrent[] = "/sys/class/power_supply/ovsafgu/fgu_current";
constexpr int kSamples = 20, kMinimumCurrent = 50;

int batEnableCharger(bool allow) {
  const bool written = chips::writeValue(kStopCharge, std::string(allow ? "0" : "1") + '\0');
  if (!written) logError("write '%s' error: %s", kStopCharge, strerror(errno));
  usleep(300'000);
  return written ? 0 : -1;
}
Switch charge_stop([] { return batEnableCharger(true); });

int batGetRealTimeCurrent() {
  int sum = 0;
  for (int sample = 0; sample < kSamples; ++sample) {
    const std::optional<std::string> value = chips::readValue(kRealTimeCurrent);
    if (!value) {
      logError("read '%s' error: %s", kRealTimeCurrent, strerror(errno));
      return -1;
    }
    logInfo("RealTimeCurrent buf = %s", value->c_str());
    sum += atoi(value->c_str());
    usleep(25'000);
  }
  const int average = sum / kSamples;
  logInfo("curr = %d,num = %d", sum, kSamples);
  if (average > kMinimumCurrent) return 0;
  logError("curr = %d, min = %d", average, kMinimumCurrent);
  return -1;
}

int batGetFGUCurrent() {
  const std::optional<std::string> value = chips::readValue(kFguCurrent);
  if (!value) {
    logError("read '%s' error: %s", kFguCurrent, strerror(errno));
    return -1;
  }
  const int current = atoi(value->c_str());
  logInfo("fgu_current = %d", current);
  return current >= 1 ? 0 : -1;
}

int batStatus() { return batGetRealTimeCurrent() == 0 ? 0 : batGetFGUCurrent(); }

}  // namespace

int testCharger(const Payload& data, std::span<uint8_t>) {
  logInfo("data[0] = %d", data[0]);
  switch (data[0]) {
    case 1:
      return charge_stop.off();
    case 2:
      return batStatus();
    case 3:
      return charge_stop.on([] { return batEnableCharger(false); });
    default:
      return 0;
  }
}

}  // namespace autotestd
