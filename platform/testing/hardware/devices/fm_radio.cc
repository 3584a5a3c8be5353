#include <errno.h>
#include <stdint.h>
#include <stdio.h>
#include <string.h>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// The FM receiver /dev/fm. /script/fm: "station FREQUENCY RSSI" for each one, from the lowest, the frequency in steps
// of 100 kHz; "fail REQUEST" for a request that fails, as it is recorded: "fm up 875", "fm tune 1017", "fm seek 875",
// "fm rssi", "fm status", "fm down".
namespace platform {
namespace {

struct Station {
  int frequency = 0, rssi = 0;
};

// The first station from that frequency on; its frequency is 0 when there is none.
Station Find(int frequency) {
  for (const std::string& line : ScriptLines("fm")) {
    Station station;
    if (sscanf(line.c_str(), "station %d %d", &station.frequency, &station.rssi) == 2 && station.frequency >= frequency)
      return station;
  }
  return {};
}

const struct {
  unsigned long request;
  const char* name;
  int frequency_at;  // in the record, two bytes; -1 without one
} kRequests[] = {{0xC004F500, "up", 4},   {0xC004F501, "down", -1}, {0xC004F502, "tune", 4},
                 {0xC004F503, "seek", 6}, {0xC004F507, "rssi", -1}, {0xC004F547, "status", -1}};

int Answer(int, unsigned long request, void* argument) {
  static Station tuned;
  for (const auto& known : kRequests) {
    if (known.request != request) continue;
    auto* const record = static_cast<uint8_t*>(argument);
    const std::string name = known.name;
    uint16_t frequency = 0;
    if (known.frequency_at >= 0) memcpy(&frequency, record + known.frequency_at, sizeof frequency);
    RecordCall(known.frequency_at >= 0 ? "fm %s %d" : "fm %s", known.name, frequency);
    if (ScriptValue("fm", "fail", "") == name) return -EIO;
    if (name == "seek") {
      const Station found = Find(frequency);
      if (found.frequency == 0) return -EAGAIN;
      frequency = static_cast<uint16_t>(found.frequency);
      memcpy(record + known.frequency_at, &frequency, sizeof frequency);
    }
    if (name == "tune") {
      tuned = Find(frequency);
      if (tuned.frequency != frequency) tuned = {frequency, 0};
    }
    if (name == "rssi") memcpy(record, &tuned.rssi, 4);
    if (name == "status") {
      const int32_t status[] = {0, tuned.rssi, tuned.frequency};
      memcpy(record, status, sizeof status);
    }
    return 0;
  }
  return -EINVAL;
}

const Driver fm("/dev/fm", Answer);

}  // namespace
}  // namespace platform
