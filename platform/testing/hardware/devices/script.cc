/*
 * Reads the handset's script files and appends to its record of calls. Nothing is kept in memory
 * between calls, so a test may change a script while programs run.
 */
#include "platform/testing/hardware/devices/script.h"

#include <fcntl.h>
#include <stdarg.h>
#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "platform/device.h"

namespace platform {

std::vector<std::string> ScriptLines(const std::string& name) {
  std::vector<std::string> lines;
  // A missing file gives no lines, so ScriptValue falls back to its default.
  std::ifstream file(DevicePath("/script/" + name));
  for (std::string line; std::getline(file, line);) lines.push_back(line);
  return lines;
}

std::string ScriptValue(const std::string& name, const std::string& key, const std::string& otherwise) {
  for (const std::string& line : ScriptLines(name)) {
    // The blank belongs to the match: the key "init" does not take the line "init-result 3".
    if (line.starts_with(key + " ")) return line.substr(key.size() + 1);
  }
  return otherwise;
}

bool IsPresent(const std::string& hardware) {
  const std::vector<std::string> absent = ScriptLines("absent");
  return std::find(absent.begin(), absent.end(), hardware) == absent.end();
}

void RecordCall(const char* format, ...) {
  char line[512];
  va_list arguments;
  va_start(arguments, format);
  const int length = vsnprintf(line, sizeof line - 1, format, arguments);
  va_end(arguments);
  // vsnprintf returns the length it wanted: of 600 characters 510 are stored and kept. A negative
  // result gives an empty line.
  const std::string text = std::string(line, std::clamp<int>(length, 0, sizeof line - 2)) + '\n';
  // One write to the end of the file: threads and programs do not mix their lines.
  const int fd = open(DevicePath("/script/calls").c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
  if (write(fd, text.data(), text.size()) < 0) perror("/script/calls");
  close(fd);
}

}  // namespace platform
