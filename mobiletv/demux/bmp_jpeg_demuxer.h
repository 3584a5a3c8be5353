#pragma once

#include "mobiletv/demux/demuxer.h"

// Reads BMP files, all little endian: "BM", size of the file 32 bits, reserved 32, place of the pixels 32; then a
// header as in bmp_header.h, and the pixels.
class BmpDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;
};

// Reads JPEG files, whole, for the decoder.
class JpegDemuxer : public FFAVDemuxer {
 public:
  int probe(Stringr name, const uint8_t* head, int size) override;
};
