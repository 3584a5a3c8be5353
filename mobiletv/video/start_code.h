#pragma once

#include <stdint.h>

// Finds the next start code: 00 00 01 and a byte that says what follows. Returns the position behind it, with 0x100 +
// that byte in `state`, or `end`. The state keeps the last four bytes, so that a code may begin at the end of one piece
// of the stream and go on in the next. It starts as ~0.
const uint8_t* ff_find_start_code(const uint8_t* position, const uint8_t* end, uint32_t* state);

// The units of a packet, each behind a start code 00 00 01 and the byte `code`:
//
//   for (StartCodeUnits unit(packet.data(), packet.size); unit.next();) ...
class StartCodeUnits {
 public:
  StartCodeUnits(const uint8_t* packet, int packet_size) : next_(packet), end_(packet + packet_size) { find(); }

  bool next() {
    if (state_ >> 8 != 1) return false;
    code = state_ & 0xFF;
    data = next_;
    find();
    size = (state_ >> 8 == 1 ? next_ - 4 : end_) - data;
    return true;
  }

  int code = 0;
  const uint8_t* data = nullptr;  // behind the code
  int size = 0;                   // up to the next start code

 private:
  void find() {
    state_ = ~0u;
    next_ = ff_find_start_code(next_, end_, &state_);
  }

  uint32_t state_;
  const uint8_t* next_;
  const uint8_t* end_;
};
