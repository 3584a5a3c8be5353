#pragma once

#include <stdint.h>

#include "mobiletv/base/pool.h"
#include "mobiletv/codec_base/packet.h"

// RealMedia and Matroska files interleave the blocks of Cook sound: they spread them over groups of packets, so that a
// lost packet leaves only small gaps. This puts them in order again. All packets of a group have the same size; each is
// a row of pieces, and a piece is a whole block.
class CookDeinterleaver {
 public:
  // False when the file's numbers don't fit each other.
  bool init(int packets, int packet_size, int block_size);

  // Takes the next packet of the group. With its last packet all blocks go to the list. The first one has the time of
  // the group's first packet, the others have none.
  void add(const FFAVPacket& packet, PacketList& blocks);

  // Begins a new group, after a jump.
  void restart() { next_packet_ = 0; }

 private:
  int packets_ = 0;  // of a group
  int packet_size_ = 0;
  int block_size_ = 0;
  int next_packet_ = 0;
  int64_t time_ = NO_TIME;
  PoolPtr<uint8_t> group_;
};
