#pragma once

#include <stdint.h>

// Numbers in records that have the highest byte first.

inline void put_be16(uint8_t* bytes, uint16_t value) {
  bytes[0] = static_cast<uint8_t>(value >> 8);
  bytes[1] = static_cast<uint8_t>(value);
}

inline void put_be32(uint8_t* bytes, uint32_t value) {
  put_be16(bytes, static_cast<uint16_t>(value >> 16));
  put_be16(bytes + 2, static_cast<uint16_t>(value));
}
