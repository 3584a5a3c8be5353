#include "engineering/cplogd/daemon_log.h"

#include <errno.h>
#include <stdarg.h>
#include <stdio.h>
#include <string.h>

#include <string>

void cplogd::write_log(const char* function, bool with_errno, const char* format, ...) {
  const int error = errno;
  char message[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  const std::string signature = function;
  std::string line = signature.substr(0, signature.find(" [with ")) + ": " + message;
  if (with_errno) line += " [" + std::to_string(error) + "(" + strerror(error) + ")]";
  __android_log_write(ANDROID_LOG_ERROR, "TARNCP", line.c_str());
  errno = error;
}
