#pragma once

#include <string>
#include <vector>

#include "engineering/cplogd/cp_type.h"

namespace cplogd {

// What the log system wants of this daemon, read when it asks for that: an "enable" line, without which all is off, and
// stream lines as LogConfig has them, with names of their own.
class TarnConfig {
 public:
  struct Entry {
    CpType type;
    bool on;
  };

  int read_config(const std::string& path);  // 0 or -1
  const std::vector<Entry>& entries() const { return entries_; }

 private:
  std::vector<Entry> entries_;
};

}  // namespace cplogd
