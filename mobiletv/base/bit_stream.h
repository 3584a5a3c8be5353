#pragma once

#include <stdint.h>
#include <string.h>

#include "mobiletv/base/byte_out_stream.h"

enum BitOrder {
  MSB_FIRST,  // what the formats of video and audio have
  LSB_FIRST,  // deflate, GIF, fax pages
};

// Reads bits from memory. Beyond the end of the data all bits are 0.
template <BitOrder kOrder>
class BitReader {
 public:
  BitReader() = default;
  BitReader(const void* data, int size) : data_(static_cast<const uint8_t*>(data)), size_(size < 0 ? 0 : size) {}

  // The next `count` bits, 0 to 25.
  uint32_t get_bits(int count) {
    const uint32_t bits = show_bits(count);
    position_ += count;
    return bits;
  }
  uint32_t show_bits(int count) const {
    if constexpr (kOrder == LSB_FIRST) return window() >> (position_ & 7) & ((1u << count) - 1);
    return __builtin_bswap32(window()) << (position_ & 7) >> 1 >> (31 - count);
  }
  // Up to 255 bits, of which the last 64 count.
  uint64_t get_long_bits(int count) requires(kOrder == MSB_FIRST) {
    uint64_t bits = 0;
    for (; count > 25; count -= 25) bits = bits << 25 | get_bits(25);
    return bits << count | get_bits(count);
  }
  void skip_bits(int count) { position_ += count; }
  void skip_to_byte() { position_ = (position_ + 7) & ~7; }  // the next one, if not at its start

  // In bits from the start. What is left is negative once more was read than there is.
  int position() const { return position_; }
  void seek(int position) { position_ = position; }
  int bits_left() const { return size_ * 8 - position_; }

  const uint8_t* data() const { return data_; }
  int size() const { return size_; }  // in bytes

 private:
  // The four bytes from the one that holds the next bit, the first in the low bits.
  uint32_t window() const {
    const uint32_t byte = position_ / 8;
    uint32_t word = 0;
    if (byte + 4 <= size_) {
      memcpy(&word, data_ + byte, 4);
    } else {
      for (uint32_t i = byte; i < size_; ++i) word |= uint32_t{data_[i]} << (8 * (i - byte));
    }
    return word;
  }

  const uint8_t* data_ = nullptr;
  uint32_t size_ = 0;
  uint32_t position_ = 0;
};
using BitInStream = BitReader<MSB_FIRST>;
using LsbBitInStream = BitReader<LSB_FIRST>;

// Reads a picture's width or height as RealVideo 4 writes it: one of the common values in `table`, or a sum of bytes.
int get_dimension(BitInStream& bits, const int32_t* table);

// Writes bits into the caller's memory: put_bits, pending_bits, flush_bits.
using BitOutStream = MemOutStream;
