#include <stdio.h>

#include <algorithm>

#include "engineering/autotestd/commands.h"
#include "engineering/autotestd/daemon_log.h"
#include "engineering/autotestd/switch.h"
#include "engineering/chips/wifi_scanner.h"
#include "engineering/little_endian.h"

// Command 16: Wi-Fi.
namespace autotestd {
namespace {

using chips::WifiScanner;

void logScanner(const char* function, int, bool is_failure, const char* text) {
  writeLog(is_failure ? LogLevel::kError : LogLevel::kInfo, "%s(): %s", function, text);
}

WifiScanner& scanner = *new WifiScanner(logScanner);
Switch wifi([] {
  scanner.wifiClose();
  return 0;
});

// The first ten access points with 6 bytes each for the BSSID and, if asked for, 4 for the signal level.
int putAccessPoints(std::span<uint8_t> reply, bool with_signal) {
  std::vector<chips::AccessPoint> found = scanner.wifiGetAPs();
  if (found.empty()) return -1;
  found.resize(std::min<size_t>(found.size(), 10));
  int length = 0;
  for (const chips::AccessPoint& point : found) {
    uint8_t* bytes = &reply[length];
    sscanf(point.bssid.c_str(), "%hhx:%hhx:%hhx:%hhx:%hhx:%hhx", bytes, bytes + 1, bytes + 2, bytes + 3, bytes + 4,
           bytes + 5);
    if (with_signal) put_le32(bytes + 6, static_cast<uint32_t>(point.signal));
    length += with_signal ? 10 : 6;
  }
  return length;
}

}  // namespace

int testWIFI(const Payload& data, std::span<uint8_t> reply) {
  logInfo("testWIFI cmd = %d", data[0]);
  switch (data[0]) {
    case 1:
      return wifi.on([] { return scanner.wifiOpen(); }) == 0 ? 0 : -1;
    case 2:
      if (scanner.wifiGetStatus() & WifiScanner::kScanned) return 0;
      scanner.wifiAsyncScanAP();
      return -1;  // not yet
    case 3:
    case 5:
      return putAccessPoints(reply, data[0] == 5);
    case 4:
      return wifi.off();
    default:
      return 0;
  }
}

}  // namespace autotestd
