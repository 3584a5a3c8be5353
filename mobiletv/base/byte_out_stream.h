#pragma once

#include <stdint.h>

#include "mobiletv/base/object.h"
#include "mobiletv/base/strings.h"

// A buffered sink of bytes. Putting a byte is not virtual: only a full buffer asks the concrete stream for room. What
// finds no room is dropped and sets failed(), which stays set until the stream is opened or reset anew.
class ByteOutStream : public Object {
 public:
  ByteOutStream() = default;
  ByteOutStream(const ByteOutStream&) = delete;
  ByteOutStream& operator=(const ByteOutStream&) = delete;

  void put_byte(uint8_t byte) {
    if (current_ < end_ || make_room()) *current_++ = byte;
  }
  int put_bytes(const void* source, int count);  // the number of bytes stored

  // Appends the low `count` bits of the value (1 to 32), most significant first. Bits go out in groups of 32.
  void put_bits(uint32_t value, int count);
  int pending_bits() const { return pending_bits_; }
  // Writes the pending bits; zeros complete the last byte.
  void flush_bits();

  // Hands the buffered bytes over now.
  void flush();
  // Goes on writing at another place, over what stands there. A place that cannot be reached sets failed() and changes
  // nothing else. Flush pending bits first.
  void seek(int64_t position);

  int64_t position() const { return flushed_ + (current_ - start_); }
  bool failed() const { return failed_; }

 protected:
  // Takes the bytes from start_ to current_, sets start_ to where the byte of position() will go and returns the room
  // there: 0 when there is none, negative when bytes were lost.
  virtual int write_packet() = 0;
  // Moves the sink and returns its new position; negative when it cannot go there.
  virtual int64_t write_seek(int64_t) { return -1; }

  // Begins anew in the given memory.
  void restart(uint8_t* start, int size);

  uint8_t* current_ = nullptr;
  uint8_t* start_ = nullptr;
  uint8_t* end_ = nullptr;

 private:
  bool make_room();

  uint32_t accumulator_ = 0;  // the pending bits are its upper ones
  int pending_bits_ = 0;
  bool failed_ = false;
  int64_t flushed_ = 0;  // bytes before start_
};

// Writes into memory of the caller and fails when it is full.
class MemOutStream : public ByteOutStream {
 public:
  MemOutStream() = default;
  MemOutStream(void* memory, int size) { reset(memory, size); }
  void reset(void* memory, int size);

 protected:
  int write_packet() override;
  int64_t write_seek(int64_t position) override;

 private:
  uint8_t* memory_ = nullptr;
  int size_ = 0;
};

// Writes into one pool block that grows.
class DynaOutStream : public ByteOutStream {
 public:
  // What was written, up to the furthest byte.
  const uint8_t* data() const { return block_.get(); }
  int size() const { return position() > size_ ? position() : size_; }

 protected:
  int write_packet() override;
  int64_t write_seek(int64_t position) override;

 private:
  PoolPtr<uint8_t> block_;
  int capacity_ = 0;
  int size_ = 0;  // as of the latest packet
};

// Writes to a file. Without one, bytes are dropped.
class FileOutStream : public ByteOutStream {
 public:
  ~FileOutStream() override { close_file(); }

  // Finishes the file that is open, then creates this one or empties it. 0, or -1 when that fails.
  int create_file(Stringr path, int mode = 0666);
  // 0, or -1 when bytes were lost since the file was created.
  int close_file();
  bool is_open() const { return descriptor_ >= 0; }

 protected:
  int write_packet() override;
  int64_t write_seek(int64_t position) override;

 private:
  int descriptor_ = -1;
  uint8_t buffer_[32768 - 512];  // with all else it fills a pool block
};
static_assert(sizeof(FileOutStream) <= pool_capacity(15));
