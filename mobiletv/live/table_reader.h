#pragma once

#include <algorithm>

#include "mobiletv/base/byte_in_stream.h"

// Reads the fields of a table or of a part of it. Lengths come from the air: no part reaches beyond its whole, and
// behind the end all bytes are 0.
class TableReader : public MemInStream {
 public:
  using MemInStream::MemInStream;

  int left() const { return end_ - current_; }
  const uint8_t* data() const { return current_; }

  // Three letters, the first one lowest.
  uint32_t get_language() {
    const uint32_t first = get_byte(), second = get_byte();
    return first | second << 8 | get_byte() << 16;
  }
  // The next bytes, which are then read over here.
  TableReader part(int length) {
    const uint8_t* const start = current_;
    skip(length);
    return TableReader(start, current_ - start);
  }
  void skip(int length) { current_ += std::min(length, left()); }
};
