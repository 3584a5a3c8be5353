#include "engineering/factorymenu/phase_check.h"

#include <ctype.h>

#include "engineering/factorymenu/menu_log.h"
#include "engineering/factorymenu/value_file.h"
#include "engineering/little_endian.h"

namespace factorymenu {
namespace {

constexpr size_t kRecordSize = 300;
constexpr size_t kSerialNumbers = 4, kSerialNumberSize = 24;
constexpr size_t kStations = 56, kStationSize = 10, kMaxStations = 15;
constexpr size_t kNotTested = 252, kFailed = 254;

std::string text_at(const std::string& record, size_t position, size_t size) {
  return record.substr(position, size).c_str();  // up to a zero byte
}

bool is_text(const std::string& text) { return !text.empty() && isalnum(static_cast<unsigned char>(text[0])); }

}  // namespace

std::optional<PhaseCheck> read_phase_check() {
  const std::string record = read_value("/dev/block/platform/sdio_emmc/by-name/miscdata");
  menu_log("mmitest info_show phrase:%s", record.c_str());
  const bool valid = record.size() >= kRecordSize && (record.starts_with("90PS") || record.starts_with("50PS"));
  menu_log("mmitest phase_check=%s", valid ? "Valid" : "Invalid");
  if (!valid) return std::nullopt;

  PhaseCheck check;
  for (size_t number = 0; number < 2; ++number) {
    const std::string text = text_at(record, kSerialNumbers + number * kSerialNumberSize, kSerialNumberSize);
    if (is_text(text)) check.serial_numbers[number] = text;
  }
  const auto* bytes = reinterpret_cast<const uint8_t*>(record.data());
  const unsigned not_tested = get_le16(bytes + kNotTested), failed = get_le16(bytes + kFailed);
  for (size_t station = 0; station < kMaxStations; ++station) {
    const std::string name = text_at(record, kStations + station * kStationSize, kStationSize);
    if (name.empty() || (station == 0 && !is_text(name))) break;
    check.stations.push_back({name, !(not_tested >> station & 1), !(failed >> station & 1)});
  }
  return check;
}

}  // namespace factorymenu
