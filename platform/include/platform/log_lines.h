#pragma once

#include <string>
#include <vector>

// What tests see of the handset's log.
namespace platform {

struct LogLine {
  int priority;
  std::string tag;
  std::string text;
};

// The lines written by this process since the last call, oldest first. Only the newest 4096 are kept. Any thread.
std::vector<LogLine> TakeLogLines();

}  // namespace platform
