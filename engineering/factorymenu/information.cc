#include "engineering/factorymenu/information.h"

#include <algorithm>

#include "engineering/factorymenu/mac_address.h"
#include "engineering/factorymenu/modem.h"
#include "engineering/factorymenu/phase_check.h"
#include "engineering/factorymenu/screen.h"
#include "engineering/factorymenu/value_file.h"

namespace factorymenu {
namespace {

void wait_for_back() {
  while (ui_handle_button(nullptr, "Next", "back") != kFail) {
  }
}

void show_stations(int row, const std::vector<PhaseCheck::Station>& stations) {
  if (stations.empty()) ui_print(row, kRed, "NOT TEST");
  for (const PhaseCheck::Station& station : stations) {
    const PaletteColour colour = !station.tested ? kWhite : station.passed ? kGreen : kRed;
    const char* const result = !station.tested ? "NOT TEST" : station.passed ? "PASS" : "FAILED";
    row = ui_print(row, colour, "%s %s", station.name.c_str(), result);
  }
}

// The results in a text of the modem like "BIT0:GSM850 calibrated PassBIT1:...", with a word put in another's place.
std::vector<std::string> cali_entries(const std::string& text, const std::string& word, const std::string& shown) {
  constexpr size_t kMaxEntries = 64, kMaxLength = 63;
  std::vector<std::string> entries;
  for (size_t colon = text.find(':'); colon != text.npos && entries.size() < kMaxEntries;) {
    const size_t end = std::min(text.find("BIT", colon), text.size());
    std::string entry = text.substr(colon + 1, end - colon - 1);
    for (size_t at = 0; (at = entry.find(word, at)) != entry.npos; at += shown.size()) {
      entry.replace(at, word.size(), shown);
    }
    entries.push_back(entry.substr(0, kMaxLength));
    colon = text.find(':', end);
  }
  return entries;
}

// Fills a page from an entry on and returns the first one that is left for the next page.
size_t show_cali_page(const std::vector<std::string>& entries, size_t index) {
  ui_clear_screen();
  ui_show_title("> RF CALI test");
  const int end_row = 2 + (fb_height() - (fb_height() / 8 + 80)) / 35;
  PaletteColour colour = kTitleText;
  for (int row = 2; index < entries.size(); ++index) {
    const std::string& entry = entries[index];
    if (entry.find("MMI Test") != entry.npos) return index + 1;
    const int rows = (static_cast<int>(entry.size()) + text_cols() - 1) / text_cols();
    if (row > 2 && row + rows > end_row) break;
    if (entry.find("Not") != entry.npos) colour = kRed;
    if (entry.find("Pass") != entry.npos) colour = kGreen;
    row = ui_print(row, colour, "%s", entry.c_str());
  }
  return index;
}

}  // namespace

void test_version_show() {
  ui_clear_screen();
  ui_show_title("=== phone software version ===");
  int row = ui_print(2, kWhite, "BB Chip: %s", read_property("ro.product.model").c_str());
  row = ui_print(row + 1, kWhite, "Android Version:%s", read_property("ro.build.version.release").c_str());
  row = ui_print(row + 1, kWhite, "%.256s", read_value("/proc/version").c_str());
  ui_print(row + 1, kWhite, "%s", modem_identity().version.c_str());
  wait_for_back();
}

void test_phone_info_show() {
  const std::string bt_mac = generate_bt_mac(), wifi_mac = generate_wifi_mac();
  const PhaseCheck check = read_phase_check().value_or(PhaseCheck());
  const ModemIdentity modem = modem_identity();

  ui_clear_screen();
  ui_show_title("> phone info test");
  int row = ui_print(2, kWhite, "Bluetooth Mac Address:");
  row = ui_print(row, kGreen, "%s", bt_mac.c_str());
  row = ui_print(row, kWhite, "SN:");
  for (int number = 0; number < 2; ++number) {
    const std::string& text = check.serial_numbers[number];
    row = text.empty() ? ui_print(row, kRed, "Invalid sn%d", number + 1) : ui_print(row, kGreen, "%s", text.c_str());
  }
  row = ui_print(row, kWhite, "IMEI:");
  for (const std::string& imei : modem.imei) row = ui_print(row, kGreen, "%s", imei.c_str());
  row = ui_print(row, kWhite, "Wifi Mac Address:");
  const bool for_groups = std::stoi(wifi_mac, nullptr, 16) & 1;  // never one handset's own address
  row = for_groups ? ui_print(row, kRed, "Invalid WIFI Mac") : ui_print(row, kGreen, "%s", wifi_mac.c_str());
  row = ui_print(row, kWhite, "Phasecheck Result:");
  show_stations(row, check.stations);
  wait_for_back();
}

void test_cali_info() {
  const ModemIdentity modem = modem_identity();
  const std::vector<std::string> lists[] = {cali_entries(modem.gsm_calibration, "calibrated", "cali"),
                                            cali_entries(modem.wcdma_calibration, "BAND", "WCDMA BAND"),
                                            cali_entries(modem.lte_calibration, "BAND", "WCDMA BAND")};
  cali_screen = true;
  int verdict;
  size_t list = 0, entry = 0;
  do {
    entry = show_cali_page(lists[list], entry);
    if (entry == lists[list].size()) {
      list = (list + 1) % std::size(lists);
      entry = 0;
    }
    verdict = ui_handle_button(nullptr, "Next", "back");
  } while (verdict == kNextOrBack || verdict == kPass);
  cali_screen = false;
}

}  // namespace factorymenu
