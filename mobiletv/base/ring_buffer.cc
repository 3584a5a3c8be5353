#include "mobiletv/base/ring_buffer.h"

#include <string.h>

#include <algorithm>

void RingBuffer::reset(int capacity) {
  bytes_.reset(static_cast<uint8_t*>(pool_alloc(nullptr, static_cast<uint32_t>(capacity))));
  capacity_ = capacity;
  read_count_ = write_count_ = 0;
}

int RingBuffer::put_bytes(const void* source, int count) {
  auto* bytes = static_cast<const uint8_t*>(source);
  int stored = 0;
  for (count = std::min(count, capacity_ - fill()); stored < count;) {
    const int slot = write_count_ % capacity_;
    const int part = std::min(capacity_ - slot, count - stored);
    if (bytes) {
      memcpy(bytes_.get() + slot, bytes + stored, part);
    } else {
      memset(bytes_.get() + slot, 0, part);
    }
    write_count_ += part;
    stored += part;
  }
  return bytes ? stored : 0;
}

int RingBuffer::get_bytes(void* destination, int count) {
  int taken = 0;
  for (count = std::min(count, fill()); taken < count;) {
    const int slot = read_count_ % capacity_;
    const int part = std::min(capacity_ - slot, count - taken);
    memcpy(static_cast<uint8_t*>(destination) + taken, bytes_.get() + slot, part);
    read_count_ += part;
    taken += part;
  }
  return taken;
}

void RingBuffer::set_fill(int count) {
  const uint64_t start = write_count_ - std::min<uint64_t>(std::min(count, capacity_), write_count_);
  for (uint64_t i = start; i < read_count_; ++i) bytes_[i % capacity_] = 0;
  read_count_ = start;
}
