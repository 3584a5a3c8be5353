#pragma once

#include <stdint.h>

// Finds the next start code: 00 00 01 and a byte that says what follows. Returns the position behind it, with 0x100 +
// that byte in `state`, or `end`. The state keeps the last four bytes, so that a code may begin at the end of one piece
// of the stream and go on in the next. It starts as ~0.
const uint8_t* ff_find_start_code(const uint8_t* position, const uint8_t* end, uint32_t* state);

// Looks for the end of a frame whose bytes come one packet after the other, and each of them once:
//
//   while (const uint8_t* unit = search.next_unit(start, end)) ...
struct FrameSearch {
  int searched = 0;          // the frame's first bytes, whose start codes are known
  bool has_picture = false;  // one of them began a picture or slice
  int slice = 0;             // H.264: the first macroblock of the latest slice
  int begin = -1;            // MPEG-2: of the first header; -1: none yet

  // The position behind the next start code, or null when more data is needed.
  const uint8_t* next_unit(const uint8_t* start, const uint8_t* end);

  // The unit belongs to the next frame, for which the search begins anew. Returns the end of this one.
  const uint8_t* end_before(const uint8_t* unit) {
    *this = {};
    return unit - 4;
  }
};

// The units of a packet, each behind a start code 00 00 01 and the byte `code`:
//
//   for (StartCodeUnits unit(packet.data(), packet.size); unit.next();) ...
class StartCodeUnits {
 public:
  StartCodeUnits(const uint8_t* packet, int packet_size) : next_(packet), end_(packet + packet_size) {}

  bool next() {
    find_next();
    has_next_ = false;
    if (state_ >> 8 != 1) return false;
    code = state_ & 0xFF;
    data = next_;
    return true;
  }

  // Up to the next start code. The call looks for it, which takes a while in a whole picture.
  int size() {
    find_next();
    return (state_ >> 8 == 1 ? next_ - 4 : end_) - data;
  }
  // Up to the packet's end.
  int rest() const { return end_ - data; }

  int code = 0;
  const uint8_t* data = nullptr;  // behind the code

 private:
  void find_next() {
    if (has_next_) return;
    has_next_ = true;
    state_ = ~0u;
    next_ = ff_find_start_code(next_, end_, &state_);
  }

  bool has_next_ = false;  // state_ and next_ are already those of the next start code
  uint32_t state_ = ~0u;
  const uint8_t* next_;
  const uint8_t* end_;
};
