#pragma once

#include "mobiletv/base/strings.h"

// When the library was built: "2024-01-31 23:59:59".
String build_time_str();
