#pragma once

#include <android/log.h>

// The daemon's log lines: all at error priority, led by the reporting function's signature. Formats as printf has them.
#define info_log(...) ::cplogd::write_log(__PRETTY_FUNCTION__, false, __VA_ARGS__)
// For failures: ends with errno and its text.
#define err_log(...) ::cplogd::write_log(__PRETTY_FUNCTION__, true, __VA_ARGS__)

namespace cplogd {

// Any thread. Keeps errno.
void write_log(const char* function, bool with_errno, const char* format, ...) __attribute__((format(printf, 3, 4)));

}  // namespace cplogd
