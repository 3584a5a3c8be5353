#pragma once

#include <stdint.h>
#include <string.h>

#include <bit>

// Two neighbouring levels of a row as one number, the second one in the high byte: interpolation reads them at once.

inline uint16_t LoadPair(const uint8_t* first) {
  static_assert(std::endian::native == std::endian::little);
  uint16_t pair;
  memcpy(&pair, first, sizeof(pair));
  return pair;
}

// The sum of both levels, each times its weight.
inline uint16_t WeighPair(uint16_t pair, uint16_t first_weight, uint16_t second_weight) {
  const uint16_t second = pair >> 8;
  // The same as (pair - 256 * second) * first_weight + second * second_weight, with an instruction less in loops.
  const uint16_t rest = second_weight - 256 * first_weight;
  return pair * first_weight + second * rest;
}
