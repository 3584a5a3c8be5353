#pragma once

#include "mobiletv/demux/demuxer.h"

// Reads MP3 files, and those of the other layers of MPEG audio: frames, one behind the other, between the tags that
// id3.h describes. Opening finds all frames, so that the index serves for all else.
class Mp3Demuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;

 private:
  void load_index_entries();
};
