#pragma once

#include <android/log.h>

#include <string>

// Each line of the daemon begins with the modem's type, which is empty until main knows it.
inline std::string nv_modem_type;

// Formats as printf has them.
#define nv_log(format, ...) \
  __android_log_print(ANDROID_LOG_DEBUG, "NVITEM", "%s: " format, nv_modem_type.c_str() __VA_OPT__(, ) __VA_ARGS__)
