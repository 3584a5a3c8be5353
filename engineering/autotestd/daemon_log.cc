#include "engineering/autotestd/daemon_log.h"

#include <android/log.h>
#include <errno.h>
#include <signal.h>
#include <stdarg.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>

#include "platform/device.h"

namespace autotestd {
namespace {

constexpr char kTag[] = "AutoTst";
constexpr char kMirror[] = "/data/autotst.log";
constexpr long kMirrorLimit = 0x80000;  // a longer one is emptied when it is opened
constexpr size_t kLineSize = 4090;

constexpr struct {
  int priority;
  const char* letter;
} kLevels[] = {{ANDROID_LOG_DEBUG, "D "}, {ANDROID_LOG_INFO, ""}, {ANDROID_LOG_ERROR, "W "}, {ANDROID_LOG_ERROR, "E "}};

std::atomic<bool> mirror_on;
std::mutex mutex;  // guards the file
FILE* mirror;

void dbgMsg2FileOpen(const std::string& path) {
  mirror = fopen(path.c_str(), "a+e");
  if (!mirror) return;
  fseek(mirror, 0, SEEK_END);
  if (ftell(mirror) > kMirrorLimit) mirror = freopen(path.c_str(), "we", mirror);
}

}  // namespace

void writeLog(LogLevel level, const char* format, ...) {
  const int error = errno;
  char text[kLineSize];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  const auto& [priority, letter] = kLevels[static_cast<int>(level)];
  __android_log_write(priority, kTag, text);
  dbgMsg2File("%s%s", letter, text);
  errno = error;
}

Trace::Trace(const char* function, bool is_command) : function_(function), is_command_(is_command) { write("++"); }
Trace::~Trace() { write("--"); }

void Trace::write(const char* sign) const {
  __android_log_print(ANDROID_LOG_INFO, kTag, "[ %s %s ]\n%s", function_, sign, is_command_ ? "\n" : "");
  dbgMsg2File("[ %s %s ]\n", function_, sign);
}

// The next session begins with a file of its own if the PC has taken this one away.
void dbgMsg2FileEnable(bool on) {
  mirror_on = on;
  std::lock_guard<std::mutex> lock(mutex);
  if (mirror) fclose(mirror);
  mirror = nullptr;
}

void dbgMsg2File(const char* format, ...) {
  if (!mirror_on) return;
  char line[kLineSize + 1];
  va_list arguments;
  va_start(arguments, format);
  const int formatted = vsnprintf(line, kLineSize, format, arguments);
  va_end(arguments);
  size_t length = std::clamp<int>(formatted, 0, kLineSize - 1);
  if (length == 0 || (line[length - 1] != '\n' && line[length - 1] != '\r')) line[length++] = '\n';

  std::lock_guard<std::mutex> lock(mutex);
  if (!mirror) dbgMsg2FileOpen(platform::DevicePath(kMirror));
  if (!mirror) return;
  fwrite(line, 1, length, mirror);
  fflush(mirror);
}

void logcatCapture(const char* path) {
  const std::string file = platform::DevicePath(path);
  unlink(file.c_str());
  const pid_t daemon = getpid();
  const pid_t reader = fork();
  if (reader < 0) logError("fork: %s", strerror(errno));
  if (reader != 0) return;
  // However the daemon ends: alone, the reader would go on filling a file that the next daemon has deleted.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  if (getppid() == daemon) execlp("logcat", "logcat", "-v", "time", "-f", file.c_str(), nullptr);
  logError("logcat: %s", strerror(errno));
  _exit(EXIT_FAILURE);
}

}  // namespace autotestd
