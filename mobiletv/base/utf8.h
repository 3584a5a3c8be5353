#pragma once

#include <stdint.h>

// Reads the character that begins with `lead`; `next` gives the next byte, or -1 at the end. Returns -1 for a cut
// character. A continuation byte without a lead stands for its low 6 bits.
template <typename Next>
int decode_utf8(uint8_t lead, Next next) {
  const int ones = __builtin_clz(~(uint32_t{lead} << 24));
  if (ones == 0) return lead;
  if (ones == 1) return lead & 0x3F;
  uint32_t value = lead & (0x7F >> ones);
  for (int i = 1; i < ones && i <= 6; ++i) {
    const int byte = next();
    if (byte < 0) return -1;
    value = value << 6 | (byte & 0x3F);
  }
  return value <= 0x10FFFF ? value : value & 0xFFFF;
}

// Writes the character as UTF-16 and returns the number of units: characters above U+FFFF take two.
inline int encode_utf16(uint32_t character, char16_t* units) {
  if (character < 0x10000) {
    units[0] = character;
    return 1;
  }
  units[0] = 0xD800 + ((character - 0x10000) >> 10);
  units[1] = 0xDC00 + (character & 0x3FF);
  return 2;
}
