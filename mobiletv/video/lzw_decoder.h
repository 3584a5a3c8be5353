#pragma once

#include <stdint.h>

#include "mobiletv/base/bit_stream.h"
#include "mobiletv/base/byte_in_stream.h"

// Expands the LZW data of TIFF strips (MSB_FIRST) and GIF pictures (LSB_FIRST). The data must stay where it is. Damaged
// or cut data end the stream after the bytes before the damage.
//
// Codes below 2^code_size stand for themselves; the next two clear the dictionary and end the data. Each further code
// adds a string to the dictionary: the one before, and the first byte of its own. Codes grow from code_size + 1 bits to
// 12 as the dictionary does, in TIFF files one entry early.
template <BitOrder kOrder>
class LzwDecoder : public ByteInStream {
 public:
  LzwDecoder(const void* data, int size, int code_size = 8);  // 1 to 8

 protected:
  int read_packet() override;

 private:
  static constexpr int kEntries = 4096;
  static constexpr int kRoom = 8192 - 256;  // with all else it fills a pool block

  struct Entry {
    uint16_t prefix;  // the string without its last byte
    uint16_t length;
    uint8_t first, last;
  };

  bool take_code(int code);

  BitReader<kOrder> bits_;
  const int clear_;
  int next_;           // the entry that is free
  int previous_ = -1;  // the last code; -1: none since the dictionary was cleared
  int count_ = 0;      // bytes in the buffer
  Entry entries_[kEntries];
  uint8_t buffer_[kRoom];
};
static_assert(sizeof(LzwDecoder<MSB_FIRST>) <= pool_capacity(15));
