#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace chips {

struct AccessPoint {
  std::string bssid;  // as the supplicant writes it: "00:11:22:33:44:55"
  int frequency;      // in MHz
  int signal;
  std::string ssid;
};

// Finds access points with the Wi-Fi driver and its supplicant. There is one driver, so there is one scanner in a
// process, which must live until its end. Any thread, at any time; opening and closing wait for each other.
class WifiScanner {
 public:
  // Takes the scanner's log lines, which have no line end, with their places.
  using Log = void (*)(const char* function, int line, bool is_failure, const char* text);
  explicit WifiScanner(Log log) : log_(log) {}

  // 0, also when it is open already; -1 without the driver, -2 without the supplicant, -3 when that refuses to connect.
  int wifiOpen();
  // Ends a scan, unloads the driver and forgets the access points.
  void wifiClose();

  enum StatusBits { kOpened = 2, kScanning = 4, kScanned = 8 };  // scanned: there are access points
  int wifiGetStatus();

  // Starts a scan unless one runs. 0, or -1 when the scanner is not open.
  int wifiAsyncScanAP();
  void waitForScan();  // until none runs
  // Those of the last scan, at most 20.
  std::vector<AccessPoint> wifiGetAPs();

 private:
  using AccessPoints = std::vector<AccessPoint>;

  void close();  // with session_ held
  bool connect();
  bool pause(int milliseconds);
  void wifiEventLoop();
  void wifiScanThread();
  // These two give nothing on failure.
  std::optional<AccessPoints> wifiSyncScanAP();
  std::optional<AccessPoints> wifiGetScanResult();
  // Empty when the supplicant does not answer.
  std::string wifiCommand(const std::string& command, size_t size = 64);
  void write(const char* function, int line, bool is_failure, const char* format, ...)
      __attribute__((format(printf, 5, 6)));

  const Log log_;

  std::mutex session_;  // held while the driver comes or goes, and for the threads
  std::thread event_thread_, scan_thread_;

  std::mutex mutex_;  // for what follows
  std::condition_variable changed_;
  int status_ = 0;
  bool scan_complete_ = false;
  std::atomic<bool> closing_ = false;
  AccessPoints access_points_;
};

}  // namespace chips
