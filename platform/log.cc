#include <android/log.h>
#include <stdarg.h>
#include <stdio.h>

#include <deque>
#include <mutex>

#include "platform/log_lines.h"

namespace {

constexpr size_t kKeptLines = 4096;

struct Log {
  std::mutex mutex;
  std::deque<platform::LogLine> lines;
};

// Never destroyed: threads may log until the process ends.
Log& TheLog() {
  static Log* log = new Log;
  return *log;
}

}  // namespace

int __android_log_write(int priority, const char* tag, const char* text) {
  static const char kLetters[] = "??VDIWEFS";
  const char letter = priority >= 0 && priority < 9 ? kLetters[priority] : '?';
  Log& log = TheLog();
  std::lock_guard<std::mutex> lock(log.mutex);
  log.lines.push_back({priority, tag ? tag : "", text});
  if (log.lines.size() > kKeptLines) log.lines.pop_front();
  return fprintf(stderr, "%c/%s: %s\n", letter, tag ? tag : "", text);
}

int __android_log_print(int priority, const char* tag, const char* format, ...) {
  char text[1024];  // the handset cuts longer lines too
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  return __android_log_write(priority, tag, text);
}

std::vector<platform::LogLine> platform::TakeLogLines() {
  Log& log = TheLog();
  std::lock_guard<std::mutex> lock(log.mutex);
  std::vector<LogLine> lines(log.lines.begin(), log.lines.end());
  log.lines.clear();
  return lines;
}
