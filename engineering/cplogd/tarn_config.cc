#include "engineering/cplogd/tarn_config.h"

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_config.h"
#include "engineering/cplogd/text.h"

namespace cplogd {

int TarnConfig::read_config(const std::string& path) {
  bool enabled = false;
  const int result = read_config_lines(path, [&](int number, std::string_view keyword, std::string_view arguments) {
    if (keyword == "enable") enabled = true;
    if (keyword != "stream") return;
    LogConfig::ConfigEntry entry;
    if (LogConfig::parse_stream_line(arguments, cp_type_of_tarn_name, &entry) < 0) {
      err_log("Invalid line: %d\n", number);
    } else if (entry.type != CT_UNKNOWN) {
      entries_.push_back({entry.type, entry.enabled});
    }
  });
  if (result < 0) {
    err_log("can not open %s", path.c_str());
    return -1;
  }
  if (!enabled) {
    for (Entry& entry : entries_) entry.on = false;
  }
  return 0;
}

}  // namespace cplogd
