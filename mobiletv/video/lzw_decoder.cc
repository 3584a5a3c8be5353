#include "mobiletv/video/lzw_decoder.h"

#include <algorithm>
#include <bit>

template <BitOrder kOrder>
LzwDecoder<kOrder>::LzwDecoder(const void* data, int size, int code_size)
    : bits_(data, size), clear_(1 << code_size), next_(clear_ + 1) {
  for (int i = 0; i < clear_; ++i) entries_[i] = {0, 1, uint8_t(i), uint8_t(i)};
}

template <BitOrder kOrder>
int LzwDecoder<kOrder>::read_packet() {
  constexpr int kLongestCode = 12, kEarly = kOrder == MSB_FIRST;
  count_ = 0;
  while (count_ + kEntries <= kRoom) {
    const int width = std::min<int>(std::bit_width(uint32_t(next_ + kEarly)), kLongestCode);
    if (bits_.bits_left() < width) break;
    const int code = bits_.get_bits(width);
    if (code == clear_) {
      next_ = clear_ + 1;
      previous_ = -1;
    } else if (!take_code(code)) {
      bits_.seek(bits_.size() * 8);
      break;
    }
  }
  start_ = buffer_;
  return count_;
}

// False at the end of the data and for codes that can't be.
template <BitOrder kOrder>
bool LzwDecoder<kOrder>::take_code(int code) {
  const bool is_first = previous_ < 0;
  if (code == clear_ + 1 || code > next_ || (is_first && code > clear_)) return false;
  if (next_ < kEntries) {
    if (!is_first) {
      const Entry& prefix = entries_[previous_];
      const uint8_t last = code == next_ ? prefix.first : entries_[code].first;
      entries_[next_] = {uint16_t(previous_), uint16_t(prefix.length + 1), prefix.first, last};
    }
    ++next_;
  }
  previous_ = code;

  const int length = entries_[code].length;
  count_ += length;
  for (uint8_t* end = buffer_ + count_; end > buffer_ + count_ - length; code = entries_[code].prefix) {
    *--end = entries_[code].last;
  }
  return true;
}

template class LzwDecoder<MSB_FIRST>;
template class LzwDecoder<LSB_FIRST>;
