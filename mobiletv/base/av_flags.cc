#include "mobiletv/base/av_flags.h"

uint32_t av_flags = 0x107;
