#pragma once

#include <stdint.h>

#include "mobiletv/base/strings.h"

// A text of Japanese broadcasts: a name or an entry of the guide. Its line breaks are kept.
String get_arib_str(const uint8_t* bytes, int length);
