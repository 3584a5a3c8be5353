#pragma once

#include <stdint.h>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/base/pool.h"

// Inflates deflate data (RFC 1951) that lies in memory as a gzip member (RFC 1952) or a zlib stream (RFC 1950). The
// data must stay where it is. Checksums are not verified. Damaged or cut data end the stream after the bytes before the
// damage.
class ZlibInStream : public ByteInStream {
 public:
  ZlibInStream(const void* data, int size);

 protected:
  int read_packet() override;

 private:
  static constexpr int kHistory = 32768, kLongestMatch = 258;

  int read_block();
  int read_stored();
  bool read_codes();
  int inflate();
  int end_stream(int produced);
  int hand_over(int end);

  uint32_t show_bits(int count) const;
  uint32_t get_bits(int count);
  int get_symbol(const PoolPtr<uint32_t>& table);

  const uint8_t* data_;        // the deflate data
  uint32_t bit_position_ = 0;  // bits are read least significant first
  uint32_t bit_count_;         // up to the end of the input, trailer included
  bool final_ = false;         // the last block has begun
  bool in_block_ = false;
  int history_ = 0;  // bytes that matches may refer to
  PoolPtr<uint32_t> literals_, distances_;
  uint8_t window_[2 * kHistory + kLongestMatch + 2];  // the history, then new output
};
