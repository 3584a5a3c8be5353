#include "mobiletv/video/start_code.h"

const uint8_t* ff_find_start_code(const uint8_t* position, const uint8_t* end, uint32_t* state) {
  // The first bytes may belong to a code that began before. Afterwards there are four to look back at.
  for (int i = 0; i < 4; ++i) {
    if (position == end) return end;
    const bool found = (*state & 0xFFFFFF) == 1;
    *state = *state << 8 | *position++;
    if (found) return position;
  }
  // Looks at the byte that would be the 01 first: most others allow a long step.
  while (position < end) {
    if (position[-1] > 1) {
      position += 3;
    } else if (position[-2]) {
      position += 2;
    } else if (position[-3] || position[-1] != 1) {
      ++position;
    } else {
      ++position;
      break;
    }
  }
  if (position > end) position = end;
  *state = uint32_t{position[-4]} << 24 | position[-3] << 16 | position[-2] << 8 | position[-1];
  return position;
}
