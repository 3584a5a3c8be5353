#pragma once

#include <stdint.h>
#include <string.h>

#include <algorithm>

// Finds the packets of a transport stream in blocks of data that may begin and end anywhere. What stands between two
// packets is skipped:
//
//   47 and 187 bytes            a packet; 47 is the sync byte
//   4 bytes, 16 bytes           some recordings have a time before each packet, others Reed-Solomon parity behind it
class PacketSplitter {
 public:
  static constexpr int kPacket = 188;
  static constexpr uint8_t kSync = 0x47;

  int distance = kPacket;  // from one packet's first byte to that of the next: 188, 192 or 204

  // The next block doesn't follow the last one.
  void restart() {
    held_ = 0;
    in_step_ = false;
  }

  // Calls handle(packet) with the first byte of each packet that is complete now.
  template <typename Handle>
  void split(const uint8_t* data, int size, Handle handle) {
    if (held_ > 0) {
      const int added = std::min(size, distance);  // completes every packet that begins in the held bytes
      memcpy(partial_ + held_, data, added);
      const int used = take_packets(partial_, held_, held_ + added, handle);
      if (used < held_) {
        held_ += added - used;
        memmove(partial_, partial_ + used, held_);
        return;
      }
      data += used - held_;
      size -= used - held_;
    }
    const int used = take_packets(data, size, size, handle);
    held_ = size - used;
    memcpy(partial_, data + used, held_);
  }

  // At the end of a file nothing follows the last packet.
  template <typename Handle>
  void finish(Handle handle) {
    if (held_ >= kPacket) handle(partial_);
    restart();
  }

 private:
  // Handles the packets that begin before `limit`. Returns the place where it stopped: there, more bytes are needed.
  template <typename Handle>
  int take_packets(const uint8_t* data, int limit, int size, Handle& handle) {
    int at = 0;
    while (at < limit) {
      if (data[at] != kSync) {  // half-downloaded recordings have megabytes of zeros
        const void* const sync = memchr(data + at, kSync, limit - at);
        at = sync ? static_cast<const uint8_t*>(sync) - data : limit;
        in_step_ = false;
        continue;
      }
      // Any byte may look like the first one. Once the step is lost, the next packet has to confirm it.
      const int next = at + distance;
      if (in_step_ ? next > size : next >= size) break;
      in_step_ = in_step_ || data[next] == kSync;
      if (in_step_) handle(data + at);
      at = in_step_ ? next : at + 1;
    }
    return at;
  }

  bool in_step_ = false;  // a packet ended just before
  int held_ = 0;          // a packet's distance at most
  uint8_t partial_[2 * 204];
};
