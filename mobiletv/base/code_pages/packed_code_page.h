#pragma once

#include <stdint.h>

// Made at build time by make_code_pages.cc: a zlib stream of 65536 little-endian 16-bit numbers, each the difference
// between the character of a code and that of the code before (delta coding).
struct PackedCodePage {
  const uint8_t* data;
  int size;
};
extern const PackedCodePage kPackedShiftJis, kPackedGbk, kPackedBig5;
