#include "mobiletv/codec_base/start_code.h"

#include <string.h>

#include <algorithm>

#include "mobiletv/base/big_endian.h"

namespace {

constexpr int kGroup = 8;  // bytes. Most groups lack the zero that a code begins with

// Looks at four bytes at once (SWAR).
bool has_zero(const uint8_t* bytes) {
  uint32_t word;
  memcpy(&word, bytes, 4);
  return (word - 0x01010101) & ~word & 0x80808080;
}

const uint8_t* find_prefix(const uint8_t* place, const uint8_t* limit) {
  while (place < limit && (place[0] != 0 || place[1] != 0 || place[2] != 1)) ++place;
  return place;
}

}  // namespace

const uint8_t* ff_find_start_code(const uint8_t* position, const uint8_t* end, uint32_t* state) {
  // The first bytes may belong to a code that began before. Afterwards there are four to look back at.
  for (int i = 0; i < 4; ++i) {
    if (position == end) return end;
    const bool found = (*state & 0xFFFFFF) == 1;
    *state = *state << 8 | *position++;
    if (found) return position;
  }
  const uint8_t* const limit = end - 3;  // no whole code begins here
  const uint8_t *code = position - 3, *group_end = code;
  while (code == group_end && code < limit) {
    while (limit - code >= kGroup && !has_zero(code) && !has_zero(code + 4)) code += kGroup;
    group_end = code + std::min<int>(kGroup, limit - code);
    code = find_prefix(code, group_end);
  }
  position = std::min(code + 4, end);
  *state = get_be32(position - 4);
  return position;
}

const uint8_t* FrameSearch::next_unit(const uint8_t* start, const uint8_t* end) {
  constexpr int kPrefix = 3;  // the next packet may complete the code
  uint32_t state = ~0u;
  const uint8_t* const position = ff_find_start_code(start + searched, end, &state);
  const bool found = state >> 8 == 1;
  searched = found ? position - start : std::max<int>(searched, end - start - kPrefix);
  return found ? position : nullptr;
}
