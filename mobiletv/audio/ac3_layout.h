#pragma once

#include <stdint.h>

// The channels of AC-3's coding modes, as the bits of a channel layout: front left 1, front right 2, front centre 4,
// LFE 8, back left and right 16 and 32, back centre 0x100, side left and right 0x200 and 0x400.
constexpr uint32_t kAc3Lfe = 8;
constexpr uint32_t kAc3Layouts[8] = {3, 4, 3, 7, 0x103, 0x107, 0x603, 0x607};  // without LFE
