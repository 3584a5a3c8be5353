#include "engineering/factorymenu/wifi.h"

#include <unistd.h>

#include "engineering/chips/wifi_scanner.h"
#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/test_config.h"
#include "engineering/factorymenu/test_results.h"

namespace factorymenu {
namespace {

void log_scanner(const char* function, int line, bool is_failure, const char* text) {
  if (is_failure) {
    __android_log_print(ANDROID_LOG_ERROR, "FACTORY", "%s: %s[%d][%s][%d]\n", function, text, errno, strerror(errno),
                        line);
  } else {
    __android_log_print(ANDROID_LOG_INFO, "FACTORY", "%s: %s\n", function, text);
  }
}

chips::WifiScanner& scanner = *new chips::WifiScanner(log_scanner);

void show_access_points(const std::vector<chips::AccessPoint>& found) {
  constexpr PaletteColour kColours[] = {kRed, kBlue, kGreen};
  ui_set_color(kYellow);
  ui_show_text(3, 1, "bssid  freq  signal  ssid");
  for (int index = 0; index < std::ssize(found); ++index) {
    const chips::AccessPoint& point = found[index];
    ui_set_color(kColours[index % 3]);
    ui_show_text(4 + 2 * index, 1, point.bssid + " " + std::to_string(point.frequency));
    ui_show_text(5 + 2 * index, 1, std::to_string(point.signal) + " " + point.ssid);
  }
}

}  // namespace

int eng_wifi_scan_start() {
  if (scanner.wifiOpen() != 0) return -1;
  const int result = scanner.wifiAsyncScanAP();
  menu_log("eng_wifi_scan_start exit");
  return result;
}

void eng_wifi_close() { scanner.wifiClose(); }

int test_wifi_start() {
  menu_log("enter");
  ui_clear_screen();
  ui_show_title("> test wifi");
  ui_print(2, kWhite, "scanning...");
  gfx_flip();

  if (eng_wifi_scan_start() == 0) scanner.wait_for_scan();
  const std::vector<chips::AccessPoint> found = scanner.wifiGetAPs();
  if (!found.empty()) show_access_points(found);
  const std::string outcome = found.empty() ? "test fail!" : "test success!";
  const int row = fb_height() / 160;
  ui_clear_rows(row, 1);  // lies over the list
  ui_set_color(kWhite);
  ui_show_text(row, fb_width() / 36 - static_cast<int>(outcome.size() / 2), outcome);
  gfx_flip();
  usleep(1'000'000);
  eng_wifi_close();
  const int verdict = found.empty() ? kFail : kPass;
  set_test_result(kWifi, verdict);
  return verdict;
}

int wifi_quick_check() {
  scanner.wait_for_scan();
  const int verdict = scanner.wifiGetAPs().empty() ? kFail : kPass;
  set_test_result(kWifi, verdict);
  return verdict;
}

}  // namespace factorymenu
