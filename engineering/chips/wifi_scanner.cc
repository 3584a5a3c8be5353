#include "engineering/chips/wifi_scanner.h"

#include <errno.h>
#include <hardware_legacy/wifi.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <chrono>
#include <sstream>

#define logInfo(...) write(__func__, __LINE__, false, __VA_ARGS__)
#define logFailure(...) write(__func__, __LINE__, true, __VA_ARGS__)

namespace chips {
namespace {

constexpr size_t kMaxAccessPoints = 20;
constexpr size_t kLongestSsid = 63;
constexpr int kScans = 3;
constexpr std::chrono::seconds kLongestScan(4);

// A line of the supplicant's list: BSSID, frequency, signal level, flags and SSID with tabs between them.
AccessPoint wifiParseLine(const std::string& line) {
  std::istringstream fields(line);
  std::string bssid, frequency, signal, flags, ssid;
  std::getline(fields, bssid, '\t');
  std::getline(fields, frequency, '\t');
  std::getline(fields, signal, '\t');
  std::getline(fields, flags, '\t');
  std::getline(fields, ssid, '\t');
  return {bssid, atoi(frequency.c_str()), atoi(signal.c_str()), ssid.substr(0, kLongestSsid)};
}

}  // namespace

int WifiScanner::wifiOpen() {
  std::lock_guard<std::mutex> session(session_);
  if (wifiGetStatus() & kOpened) return 0;
  if (is_wifi_driver_loaded()) close();  // another program has left it
  if (wifi_load_driver() != 0) {
    logFailure("wifi_load_driver fail!");
    return -1;
  }
  if (wifi_start_supplicant(0) != 0) {
    wifi_unload_driver();
    logFailure("wifi_start_supplicant fail!");
    return -2;
  }
  if (!connect()) {
    wifi_stop_supplicant(0);
    wifi_unload_driver();
    logFailure("wifi_connect_to_supplicant finally fail!");
    return -3;
  }
  event_thread_ = std::thread(&WifiScanner::wifiEventLoop, this);
  std::lock_guard<std::mutex> lock(mutex_);
  status_ = kOpened;
  return 0;
}

bool WifiScanner::connect() {
  for (int attempt = 1; attempt <= 5; ++attempt) {
    usleep(200'000);
    if (wifi_connect_to_supplicant() == 0) return true;
    logFailure("wifi_connect_to_supplicant the %d th fail!", attempt);
  }
  return false;
}

void WifiScanner::wifiClose() {
  std::lock_guard<std::mutex> session(session_);
  close();
}

void WifiScanner::close() {
  {
    std::lock_guard<std::mutex> lock(mutex_);
    closing_ = true;
  }
  changed_.notify_all();
  if (scan_thread_.joinable()) scan_thread_.join();
  wifi_stop_supplicant(0);
  wifi_unload_driver();
  wifi_close_supplicant_connection();  // the end of the events
  if (event_thread_.joinable()) event_thread_.join();
  std::lock_guard<std::mutex> lock(mutex_);
  closing_ = false;
  status_ = 0;
  access_points_.clear();
}

int WifiScanner::wifiGetStatus() {
  std::lock_guard<std::mutex> lock(mutex_);
  logInfo("status = %d", status_);
  return status_;
}

int WifiScanner::wifiAsyncScanAP() {
  std::lock_guard<std::mutex> session(session_);
  std::lock_guard<std::mutex> lock(mutex_);
  if (!(status_ & kOpened)) {
    logInfo("wifi not opened");
    return -1;
  }
  if (status_ & kScanning) {
    logInfo("already scannning...");
    return 0;
  }
  if (scan_thread_.joinable()) scan_thread_.join();  // has ended
  status_ = kOpened | kScanning;
  scan_thread_ = std::thread(&WifiScanner::wifiScanThread, this);
  return 0;
}

void WifiScanner::waitForScan() {
  std::unique_lock<std::mutex> lock(mutex_);
  changed_.wait(lock, [this] { return !(status_ & kScanning); });
}

std::vector<AccessPoint> WifiScanner::wifiGetAPs() {
  std::lock_guard<std::mutex> lock(mutex_);
  return access_points_;
}

void WifiScanner::wifiEventLoop() {
  logInfo("---- wifiEventLoop enter ----");
  while (!closing_) {
    char event[128] = "";
    if (wifi_wait_for_event(event, sizeof event) < 0 || strstr(event, "TERMINATING")) break;
    if (!strstr(event, "SCAN-RESULTS")) continue;
    logInfo(".... scan complete ....");
    std::lock_guard<std::mutex> lock(mutex_);
    scan_complete_ = true;
    changed_.notify_all();
  }
  logInfo("---- wifiEventLoop exit ----");
}

void WifiScanner::wifiScanThread() {
  std::optional<AccessPoints> found;
  for (int scan = 0; scan < kScans; ++scan) {
    if (scan > 0) {
      logInfo("---- wifi retry scan ----");
      if (!pause(1400)) break;
    }
    found = wifiSyncScanAP();
    if (!found || !found->empty()) break;
  }
  std::lock_guard<std::mutex> lock(mutex_);
  access_points_ = found.value_or(AccessPoints());
  status_ = access_points_.empty() ? kOpened : kOpened | kScanned;
  logInfo("---- wifiScanThread exit: num = %zu,sStatus=%d ----", access_points_.size(), status_);
  changed_.notify_all();
}

std::optional<WifiScanner::AccessPoints> WifiScanner::wifiSyncScanAP() {
  std::string reply = wifiCommand("DRIVER SCAN-ACTIVE");
  if (reply.find("OK") == reply.npos) logInfo("scan passive fail: %s", reply.c_str());
  {
    std::lock_guard<std::mutex> lock(mutex_);
    scan_complete_ = false;
  }
  reply = wifiCommand("SCAN");
  if (reply.find("OK") == reply.npos) {
    logInfo("scan fail: %s", reply.c_str());
    return std::nullopt;
  }
  {
    std::unique_lock<std::mutex> lock(mutex_);
    if (changed_.wait_for(lock, kLongestScan, [this] { return scan_complete_ || closing_; })) {
      logInfo("wait done.");
    } else {
      logFailure("wait timeout or error");
    }
  }
  return wifiGetScanResult();
}

std::optional<WifiScanner::AccessPoints> WifiScanner::wifiGetScanResult() {
  const std::string reply = wifiCommand("SCAN_RESULTS", 4096);
  if (reply.find("bssid") == reply.npos) {
    logInfo("scan results fail: %s", reply.c_str());
    return std::nullopt;
  }
  AccessPoints found;
  std::istringstream lines(reply);
  std::string line;
  std::getline(lines, line);  // names the columns
  while (found.size() < kMaxAccessPoints && std::getline(lines, line)) {
    found.push_back(wifiParseLine(line));
    const AccessPoint& point = found.back();
    logInfo("mac = %s, name = %s, sig = %d, freq = %d", point.bssid.c_str(), point.ssid.c_str(), point.signal,
            point.frequency);
  }
  return found;
}

std::string WifiScanner::wifiCommand(const std::string& command, size_t size) {
  const std::string full_command = "IFNAME=wlan0 " + command;
  std::string reply(size, '\0');
  for (int attempt = 1; attempt <= 3; ++attempt) {
    size_t length = size - 1;
    if (wifi_command(full_command.c_str(), reply.data(), &length) == 0) {
      reply.resize(length);
      return reply;
    }
    logFailure("'%s'(%d): error", full_command.c_str(), attempt);
    if (!pause(1000)) return "";
  }
  logInfo("'%s' retry %d, always fail!", full_command.c_str(), 3);
  return "";
}

// False when the scanner closes meanwhile.
bool WifiScanner::pause(int milliseconds) {
  constexpr int kStep = 100;
  for (; milliseconds > 0 && !closing_; milliseconds -= kStep) usleep(kStep * 1000);
  return !closing_;
}

void WifiScanner::write(const char* function, int line, bool is_failure, const char* format, ...) {
  const int error = errno;
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  errno = error;
  log_(function, line, is_failure, text);
}

}  // namespace chips
