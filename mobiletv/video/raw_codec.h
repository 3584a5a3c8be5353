#pragma once

#include "mobiletv/codec_base/codec_context.h"

// Pictures that are not compressed. Nothing is copied: the output lies in the packet and is valid for as long as that.
//
//   CODEC_RAW      lines from the top, one after the other, plane by plane. Chroma lines are shorter where the pixel
//                  format says so. YUV of 16 bits has whole pairs of pixels, QuickTime's lines whole pairs of bytes
//                  where the packet is long enough
//   CODEC_RAW_DIB  lines from the bottom, each filled up to a multiple of 4 bytes. Planar formats are as above
class RawDecoder : public Decoder {
 public:
  int codec_init() override;
  int codec_frame(const uint8_t* data, int size) override;
};

// Raw streams are never written: takes any stream and writes nothing. Not in use today.
class RawEncoder : public Encoder {
 public:
  int codec_init() override { return 0; }
  int codec_frame(uint8_t*, int) override { return 0; }
};
