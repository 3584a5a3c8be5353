#pragma once

#include "mobiletv/demux/asf_format.h"
#include "mobiletv/demux/demuxer.h"

// Reads ASF files (.asf, .wmv, .wma; the format is described in asf_format.h). Any position in the file can be gone to:
// reading goes on with the next data packet.
class AsfDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;

  // Always null: packets go to the pending list.
  PacketPtr read_packet() override;

 private:
  struct AsfTrack {
    FFAVStream* stream = nullptr;
    PacketPtr object;  // a media object that isn't complete
    uint32_t object_number = 0;
  };
  struct Payload;

  void read_file_properties();
  int read_stream_properties(int64_t end);
  void read_content_description(int64_t end);
  void read_extended_content(int64_t end);

  bool read_data_packet();
  bool read_payload(int flags, int size_width, int64_t packet_end);
  void take_piece(AsfTrack& track, const Payload& payload, int size);
  void split_payload(AsfTrack& track, const Payload& payload, int time_step, int64_t end);

  Vector<AsfTrack> tracks_;
  uint32_t packet_size_ = 0;
  uint32_t preroll_ = 0;  // that all times in the file are late
};
