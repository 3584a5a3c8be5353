#pragma once

#include <stdint.h>

// Finds the next start code: 00 00 01 and a byte that says what follows. Returns the position behind it, with 0x100 +
// that byte in `state`, or `end`. The state keeps the last four bytes, so that a code may begin at the end of one piece
// of the stream and go on in the next. It starts as ~0.
const uint8_t* ff_find_start_code(const uint8_t* position, const uint8_t* end, uint32_t* state);
