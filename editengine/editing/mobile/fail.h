#pragma once

#include <source_location>

#include "base/log_message.h"

namespace lumora_editing_mobile {

// Logs, for the line that calls it, why an operation fails, and gives the operation's result: return Fail("...");
inline bool Fail(const char* reason, const std::source_location& where = std::source_location::current()) {
  LogMessage(where.file_name(), where.line(), "native", LOG_ERROR).stream() << reason;
  return false;
}

}  // namespace lumora_editing_mobile
