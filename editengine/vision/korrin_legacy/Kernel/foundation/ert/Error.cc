#include "foundation/ert/Error.h"

#include <sys/time.h>

#include <atomic>
#include <cstdio>
#include <cstring>

namespace {

constexpr int32 kMessageSize = 1024;

thread_local char lastMessage[kMessageSize];
std::atomic<ert_WarningCallback> warningCallback{nullptr};

}  // namespace

ert_Error::ert_Error(const char* formatA, ...) {
  va_list args;
  va_start(args, formatA);
  format(formatA, args);
  va_end(args);
}

ert_Error::~ert_Error() { lastMessage[0] = 0; }

void ert_Error::format(const char* formatA, va_list argsA) {
  messageE = className() + std::string(" ") + ert_format(formatA, argsA);
  std::snprintf(lastMessage, kMessageSize, "%s", messageE.c_str());
}

const char* ert_lastMessage() { return lastMessage; }

void ert_warning(const char* formatA, ...) {
  const ert_WarningCallback callback = warningCallback;
  if (!callback) return;
  char text[kMessageSize];
  va_list args;
  va_start(args, formatA);
  std::vsnprintf(text, kMessageSize, formatA, args);
  va_end(args);
  callback(text);
}

void ert_setWarningCallback(ert_WarningCallback callbackA) { warningCallback = callbackA; }

std::string ert_format(const char* formatA, va_list argsA) {
  va_list args;
  va_copy(args, argsA);
  const int length = std::vsnprintf(nullptr, 0, formatA, args);
  va_end(args);
  std::string text(length < 0 ? 0 : length, 0);
  std::vsnprintf(text.data(), text.size() + 1, formatA, argsA);
  return text;
}

int32 ert_getTimeOfDay(int64* secondsA, int32* microsecondsA) {
  timeval now{};
  const int32 result = gettimeofday(&now, nullptr);
  if (secondsA) *secondsA = now.tv_sec;
  if (microsecondsA) *microsecondsA = static_cast<int32>(now.tv_usec);
  return result;
}
