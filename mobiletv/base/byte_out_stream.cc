#include "mobiletv/base/byte_out_stream.h"

#include <errno.h>
#include <fcntl.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "mobiletv/base/files.h"

int ByteOutStream::put_bytes(const void* source, int count) {
  auto* bytes = static_cast<const uint8_t*>(source);
  int stored = 0;
  while (stored < count && (current_ < end_ || make_room())) {
    const int part = std::min<int>(end_ - current_, count - stored);
    memcpy(current_, bytes + stored, part);
    current_ += part;
    stored += part;
  }
  return stored;
}

void ByteOutStream::put_bits(uint32_t value, int count) {
  const uint64_t added = uint64_t{value} << (64 - count) >> pending_bits_;
  const uint64_t bits = uint64_t{accumulator_} << 32 | added;
  pending_bits_ += count;
  accumulator_ = bits >> 32;
  if (pending_bits_ < 32) return;
  for (int shift = 24; shift >= 0; shift -= 8) put_byte(accumulator_ >> shift);
  accumulator_ = bits;
  pending_bits_ -= 32;
}

void ByteOutStream::flush_bits() {
  for (; pending_bits_ > 0; pending_bits_ -= 8, accumulator_ <<= 8) put_byte(accumulator_ >> 24);
  pending_bits_ = 0;
}

void ByteOutStream::flush() {
  const int pending = current_ - start_;
  const int room = write_packet();
  flushed_ += pending;
  current_ = start_;
  end_ = start_ + std::max(room, 0);
  if (room < 0) failed_ = true;
}

void ByteOutStream::seek(int64_t position) {
  flush();
  const int64_t reached = write_seek(position);
  if (reached < 0) {
    failed_ = true;
    return;
  }
  flushed_ = reached;
  end_ = start_;  // the next byte asks for room there
}

void ByteOutStream::restart(uint8_t* start, int size) {
  current_ = start_ = start;
  end_ = start + size;
  accumulator_ = pending_bits_ = 0;
  failed_ = false;
  flushed_ = 0;
}

bool ByteOutStream::make_room() {
  flush();
  if (current_ == end_) failed_ = true;
  return current_ < end_;
}

void MemOutStream::reset(void* memory, int size) {
  memory_ = static_cast<uint8_t*>(memory);
  size_ = size;
  restart(memory_, size);
}

int MemOutStream::write_packet() {
  const int written = position();
  start_ = memory_ + written;
  return size_ - written;
}

int64_t MemOutStream::write_seek(int64_t position) { return position <= size_ ? position : -1; }

int DynaOutStream::write_packet() {
  const int written = position();
  size_ = size();
  if (written >= capacity_) {
    const int larger = (written + 2) * 2;
    pool_resize(&block_, larger);
    capacity_ = larger;
  }
  start_ = block_.get() + written;
  return capacity_ - written;
}

// No further than to the end of the data, where writing appends.
int64_t DynaOutStream::write_seek(int64_t position) { return position <= size_ ? position : -1; }

int FileOutStream::create_file(Stringr path, int mode) {
  close_file();
  descriptor_ = open_path(path, O_WRONLY | O_CREAT | O_TRUNC, mode);
  return is_open() ? 0 : -1;
}

int FileOutStream::close_file() {
  int result = 0;
  if (is_open()) {
    flush();
    if (close(std::exchange(descriptor_, -1)) != 0 || failed()) result = -1;
  }
  restart(nullptr, 0);
  return result;
}

int FileOutStream::write_packet() {
  while (start_ < current_) {
    const ssize_t written = write(descriptor_, start_, current_ - start_);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) break;
    start_ += written;
  }
  const bool complete = start_ == current_;
  start_ = buffer_;
  return complete ? sizeof buffer_ : -1;
}

int64_t FileOutStream::write_seek(int64_t position) { return lseek(descriptor_, position, SEEK_SET); }
