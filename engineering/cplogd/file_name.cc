#include "engineering/cplogd/file_name.h"

#include <stdlib.h>

#include <string_view>

namespace cplogd {
namespace {

constexpr char kDigits[] = "0123456789";
constexpr size_t kMaxNumberDigits = 9;  // leaves room to count on in 32 bits

// The digits of the time stamp that starts there, "" when none does. What stands between the fields does not matter.
std::string time_at(std::string_view name, size_t start) {
  static constexpr std::string_view kShape = "dddd-dd-dd_dd-dd-dd";
  if (start > name.size() || name.size() - start < kShape.size()) return "";
  std::string digits;
  for (size_t i = 0; i < kShape.size(); ++i) {
    if (kShape[i] != 'd') continue;
    const char c = name[start + i];
    if (c < '0' || c > '9') return "";
    digits += c;
  }
  return digits;
}

}  // namespace

tm local_time(time_t when) {
  tm local = {};
  localtime_r(&when, &local);
  return local;
}

std::string time_stamp(const tm& time) {
  char text[64];
  const size_t length = strftime(text, sizeof text, "%Y-%m-%d_%H-%M-%S", &time);
  return std::string(text, length);
}

FileNameInfo parse_file_name(const std::string& name) {
  const size_t digits = name.find_first_not_of(kDigits);
  if (digits != 0 && digits != std::string::npos && name[digits] == '-') {
    if (digits > kMaxNumberDigits) return {};
    for (size_t start = digits + 1; start < name.size(); ++start) {
      const std::string time = time_at(name, start);
      if (!time.empty()) return {FileType::kLog, time, static_cast<unsigned>(atoi(name.c_str()))};
    }
    return {};
  }
  if (name.ends_with(".version")) return {FileType::kVersion, "", 0};
  const bool is_capture = name.find("_wiq_") != std::string::npos;
  if (is_capture || name.ends_with(".dmp") || name.ends_with(".mem")) {
    for (size_t mark = name.find('_'); mark != std::string::npos; mark = name.find('_', mark + 1)) {
      const std::string time = time_at(name, mark + 1);
      if (!time.empty()) return {is_capture ? FileType::kWcdmaIq : FileType::kMemoryDump, time, 0};
    }
    return {};
  }
  static constexpr struct {
    std::string_view prefix;
    FileType type;
  } kPrefixes[] = {{"mini_dump_", FileType::kMiniDump},
                   {"sblock_", FileType::kChannelInfo},
                   {"sbuf_", FileType::kChannelInfo},
                   {"smsg_", FileType::kChannelInfo}};
  for (const auto& [prefix, type] : kPrefixes) {
    if (!name.starts_with(prefix)) continue;
    const std::string time = time_at(name, prefix.size());
    if (!time.empty()) return {type, time, 0};
  }
  return {};
}

}  // namespace cplogd
