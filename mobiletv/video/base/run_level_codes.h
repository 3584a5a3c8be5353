#pragma once

#include <stdint.h>

#include "mobiletv/base/vlc.h"

// Run-level codes, the coefficients of a block as the MPEG-4 family codes them: how many zeros come before the next
// one, its level, and whether it is the last. What has no code of its own follows an escape: a code whose level or run
// is to be raised by the largest one that has codes, or plain numbers.
using RunLevelCodes = RLTable2<VLCDecoder<16>>;

// The code words and lengths of so many pairs, then the escape's. Pairs are ordered by runs; those that end a block
// come after the others.
void init_run_levels(RunLevelCodes* table, const uint16_t (*codes)[2], const int8_t* runs, const int8_t* levels,
                     int count, EscapeType escape);
template <int kCount>
void init_run_levels(RunLevelCodes* table, const uint16_t (&codes)[kCount + 1][2], const int8_t (&runs)[kCount],
                     const int8_t (&levels)[kCount], EscapeType escape) {
  init_run_levels(table, codes, runs, levels, kCount, escape);
}

// As the codes' own values.
constexpr int run_level(int run, int level, bool last) { return level * 2048 + last * 128 + run; }

// The pair behind an escape. `longer` is added to a run beyond the longest that has a code with the same level;
// read_given reads plain numbers and returns run_level().
template <typename ReadGiven>
int read_escape(BitInStream& bits, const RunLevelCodes& codes, int escape, int longer, ReadGiven read_given) {
  if (escape == RL_GIVEN) return read_given(bits);
  if (escape != RL_LARGER_LEVEL && escape != RL_LONGER_RUN) return RL_INVALID;
  const int code = codes.get_vlc_code(bits);
  const int run = code & 127, last = code >> 7 & 1, level = code >> 11;
  if (level == 0) return RL_INVALID;
  if (escape == RL_LONGER_RUN) return run_level(run + codes.max_run(level, last) + longer, level, last);
  const int more = codes.max_level(run, last);
  return run_level(run, level < 0 ? level - more : level + more, last);
}

// Calls store(index, level) for each coefficient of a block from `first` on. False when a code doesn't exist or there
// are more than 64.
template <typename ReadGiven, typename Store>
bool read_run_levels(BitInStream& stream, const RunLevelCodes& codes, int first, int longer, ReadGiven read_given,
                     Store store) {
  BitInStream bits = stream;  // a copy that can stay in registers
  for (int index = first;; ++index) {
    int code = codes.get_vlc_code(bits);
    if (code >> 11 == 0) code = read_escape(bits, codes, code, longer, read_given);
    index += code & 127;
    if (index > 63) return false;
    store(index, code >> 11);
    if (code & 128) break;
  }
  stream = bits;
  return true;
}

// A difference of DC levels. Its first bit is 0 when it is negative.
inline int read_dc_difference(BitInStream& bits, int size) {
  if (size == 0) return 0;
  const int value = bits.get_bits(size);
  return value >> (size - 1) ? value : value - (1 << size) + 1;
}
