#pragma once

#include "mobiletv/base/rect.h"
#include "mobiletv/codec_base/codec_context.h"

// Options of the player (av_flags) on how pictures fill the display.
constexpr uint32_t AV_FLAG_ENLARGE = 2;      // beyond the picture's own size
constexpr uint32_t AV_FLAG_KEEP_ASPECT = 4;  // and centre the picture; else it fills the rectangle

constexpr int VIEWPORT_TURNED = 1;  // mode: the picture is shown turned by a quarter

// Fits the context's picture into the rectangle. Positions become multiples of 2^shift.
void avcodec_align_viewport(const CodecContext& context, Rect_zorv* rectangle, int mode, int shift);
