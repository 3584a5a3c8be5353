#pragma once

#include <stdint.h>

#include "mobiletv/base/pool.h"

// Times are signed milliseconds. This one says that there is none; it is below all others.
constexpr int64_t NO_TIME = INT64_MIN;

enum PacketFlags : uint32_t {
  PACKET_KEY = 1,
  PACKET_NO_REFERENCE = 2,
  PACKET_TOP_FIELD = 4,
  PACKET_BOTTOM_FIELD = 8,
  PACKET_B = 16,        // a B picture, or an H.264 slice without the parameters that would tell
  PACKET_RESTART = 32,  // H.264: nothing that follows refers to what came before
};

// A piece of an elementary stream: what a container stores as one unit, later one coded frame. The bytes follow the
// header in the same pool block, with kPadding zero bytes behind them, so that readers may look a little past the end.
struct FFAVPacket {
  static constexpr int kPadding = 64;

  FFAVPacket* next = nullptr;  // of the PacketList that owns it
  FFAVPacket* prev = nullptr;
  int size = 0;
  int stream_index = 0;
  uint32_t flags = 0;
  int duration = 0;  // in milliseconds, 0 when the container gives none
  int64_t pts = NO_TIME;
  int64_t dts = NO_TIME;  // the time as received, kept while `pts` is reordered
  uint32_t errors = 0;    // of the transport, while the packet was collected
  uint32_t errors_since_key = 0;

  uint8_t* data() { return reinterpret_cast<uint8_t*>(this + 1); }
  const uint8_t* data() const { return reinterpret_cast<const uint8_t*>(this + 1); }
};

using PacketPtr = PoolPtr<FFAVPacket>;

// A packet of `size` zero bytes. Sizes that come from a file must have been checked before.
PacketPtr packet_new(int size);
// A packet of these bytes.
PacketPtr packet_copy(const void* data, int size);
// Adds bytes at the end. The packet may move.
void av_append_pkt(PacketPtr& packet, const void* data, int size);

// Owns its packets, oldest first.
class PacketList {
 public:
  PacketList() = default;
  ~PacketList() { clear(); }
  PacketList(const PacketList&) = delete;
  PacketList& operator=(const PacketList&) = delete;

  bool empty() const { return !first_; }
  int count() const { return count_; }
  int64_t bytes() const { return bytes_; }
  FFAVPacket* first() const { return first_; }

  void append(PacketPtr packet);
  void prepend(PacketPtr packet);
  PacketPtr take_first();  // null when there is none
  void clear();

  // for (FFAVPacket& packet : list)
  struct Iterator {
    FFAVPacket* packet;
    FFAVPacket& operator*() const { return *packet; }
    Iterator& operator++() {
      packet = packet->next;
      return *this;
    }
    bool operator==(const Iterator&) const = default;
  };
  Iterator begin() const { return {first_}; }
  Iterator end() const { return {nullptr}; }

 private:
  FFAVPacket* first_ = nullptr;
  FFAVPacket* last_ = nullptr;
  int count_ = 0;
  int64_t bytes_ = 0;
};
