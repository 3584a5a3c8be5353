#pragma once

#include <android/log.h>
#include <errno.h>
#include <string.h>

// The program's log lines, led by the writing function's name. Formats as printf has them, without a line end.
#define menu_log(format, ...) \
  __android_log_print(ANDROID_LOG_INFO, "FACTORY", "%s: " format "\n", __func__ __VA_OPT__(, ) __VA_ARGS__)
// For failures: ends with errno, its text and the line.
#define menu_error(format, ...)                                                     \
  __android_log_print(ANDROID_LOG_ERROR, "FACTORY", "%s: " format "[%d][%s][%d]\n", \
                      __func__ __VA_OPT__(, ) __VA_ARGS__, errno, strerror(errno), __LINE__)
