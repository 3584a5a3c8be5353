#pragma once

#include "mobiletv/demux/demuxer.h"

// Reads Sega FILM files (.cpk), all big endian:
//
//   "FILM"   size of the header, version, reserved
//   "FDSC"   size; codec (four letters), height, width; if the version isn't 0: a byte, channels, bits a sample,
//            a byte, sample rate (16 bits), 6 bytes
//   "STAB"   size, clock rate, number of packets; for each: offset behind the header, size, time, a word
//   packets
//
// All but the bytes are 32 bits. The time of sound is FFFFFFFF; that of pictures has bit 31 set unless it is a key
// frame.
class SegaFilmDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;
  // Packets hold all samples of the left channel, then those of the right one; they come out in turns.
  PacketPtr read_packet() override;

 private:
  void read_description(bool has_sound);
  int read_packet_table(int64_t data_start);
};
