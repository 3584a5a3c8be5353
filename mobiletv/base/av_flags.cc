#include "mobiletv/base/av_flags.h"

uint32_t av_flags = 0x107;
int av_audio_out = 0;
