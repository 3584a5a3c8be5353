#pragma once

#include "mobiletv/demux/demuxer.h"

// Reads WAV files: a RIFF file of the kind "WAVE" with a "fmt " chunk, which describes the sound (wav_header.h), and a
// "data" chunk. Any position in the file can be gone to: reading goes on with the next whole block.
class WavDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;
  PacketPtr read_packet() override;

 private:
  int block_size_ = 0;     // the samples of one moment, or a coded frame
  int64_t byte_rate_ = 0;  // bytes a second
  int64_t data_end_ = 0;
};
