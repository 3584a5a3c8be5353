#pragma once

#include <stdint.h>

#include "mobiletv/base/strings.h"

// How long a media file plays, in milliseconds; -1 when it can't be played or its length isn't known. Any thread.
int64_t get_file_time(Stringr path);
