#pragma once

#include "mobiletv/base/byte_out_stream.h"
#include "mobiletv/demux/demuxer.h"
#include "mobiletv/demux/stream.h"

// Writes frames to a file. The owner makes the streams, gives frames to them (parse_pkt or buffer_pkt), calls
// `output_pkts` now and then and once with `force` at the end, then `write_trailer`. What the output couldn't take
// shows in its failed(); the muxer goes on. Not in use today.
class FFAVMuxer : public FormatContext {
 public:
  FFAVMuxer() { has_captions_apart = false; }

  // Called before the first packet. Below 0 when there can't be a file.
  virtual int write_header() { return 0; }
  // The packet's time counts from the first one.
  virtual int write_packet(const FFAVPacket&) { return 0; }
  virtual int write_trailer() { return 0; }

  // Writes all frames whose turn it is; with `force` all that are queued.
  void output_pkts(bool force);

  ByteOutStream* output = nullptr;  // the owner's

 private:
  bool header_written_ = false;
  int64_t base_time_ = NO_TIME;
};

// Writes the frames and nothing else.
class RawMuxer : public FFAVMuxer {
 public:
  int write_packet(const FFAVPacket& packet) override { return output->put_bytes(packet.data(), packet.size); }
};
