#pragma once

#include <stdint.h>

// Numbers in memory whose highest byte comes first. Streams have members of the same names.

inline int get_be16(const uint8_t* bytes) { return bytes[0] << 8 | bytes[1]; }
inline int get_be24(const uint8_t* bytes) { return bytes[0] << 16 | bytes[1] << 8 | bytes[2]; }
inline uint32_t get_be32(const uint8_t* bytes) {
  return uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}
