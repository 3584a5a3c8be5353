#pragma once

#include "mobiletv/demux/demuxer.h"

// Reads MP4, MOV and 3GP files. Their header says where each sample lies and when it is due, so that the index serves
// for all else. Entries keep the order of decoding; a packet has the time when it is shown.
class MovDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;
};
