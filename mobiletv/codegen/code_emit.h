#pragma once

#include "mobiletv/codegen/code_arm.h"

// Short sequences that many generators share.

// d = memory at base + offset (a constant, or the number of a register if `register_offset`). Size is in bytes;
// negative sizes extend the sign; 3 and 5 stand for 2 and 4 bytes at any address.
void code_ldr_size(code_reg d, code_reg base, int offset, int size, bool register_offset = false);

// Stores the bytes a, b, c, d (0 to 255 each) at base + offset, `step` bytes apart; as one word where step and the
// address, a multiple of `alignment`, allow it. Overwrites a and b.
void code_str8x4(code_reg a, code_reg b, code_reg c, code_reg d, code_reg base, int offset, int step, int alignment);

// d = s << shift, or s >> -shift, clamped to 0..255. The table register comes from code_clip_table, once per kernel.
// Processors before ARMv6 need the shifted value within -1024..1279.
void code_clip_table(code_reg table);
void code_clipu8(code_reg table, code_reg d, code_reg s, int shift);

void code_abs(code_reg x);                   // x = |x|
void code_clip_abs(code_reg x, code_reg m);  // clamps x to -m..m
void code_swap(code_reg a, code_reg b);

// (a, b) = (a + b, a - b); quads on signed 16-bit elements, saturated.
void code_split(code_reg a, code_reg b);
void code_split(code_quad a, code_quad b);

// a = the average of each of four bytes, rounded up or down; `ones` holds 0x01010101.
void code_avg32(code_reg a, code_reg b, code_reg ones, bool round);

// d = bits of b where the mask is set, else of a.
void code_mask_select(code_quad d, code_quad a, code_quad b, code_quad mask);

// Transposes in place the two 8x8 blocks of bytes in the low and high halves of eight rows.
void code_transpose_8x8(const code_quad (&rows)[8]);
// Transposes in place an 8x8 block of 16-bit elements.
void code_transpose_16x8(const code_quad (&rows)[8]);
