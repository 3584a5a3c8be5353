#pragma once

#include <stdint.h>

#include "mobiletv/base/bit_stream.h"
#include "mobiletv/codec_base/codec_context.h"

// A packet of RealVideo 3 or 4 has one picture, as RealMedia files cut it up:
//
//   0        1 byte   number of slices - 1
//   1 + 8k   4 bytes  unused
//   5 + 8k   4 bytes  where slice k begins, from the end of this table on, little-endian
//   1 + 8n            slices
class Rv34Slices {
 public:
  Rv34Slices(const uint8_t* data, int size);

  int count() const { return count_; }  // 0 when the packet ends before the first slice
  // From the beginning of one slice to that of another, or to the end of the packet. Empty outside of the packet.
  BitInStream bits(int first, int end) const;

 private:
  int64_t offset(int slice) const;

  const uint8_t* table_;
  int count_ = 0;
  int size_ = 0;  // of all slices
};

struct Rv34SliceInfo {
  int type;       // of the picture: PICTURE_I, PICTURE_P or PICTURE_B
  int quantiser;  // 0 to 31
  int vlc_set;    // 0 to 3: shifts the choice of codes
  int timestamp;  // 13 bits
  int width, height;
  int first;  // macroblock, counted in rows
};

// Read the header of a slice; what it leaves out is that of the context. False when it can't be one.
bool rv30_parse_slice_header(const CodecContext& context, BitInStream& bits, Rv34SliceInfo* info);
bool rv40_parse_slice_header(const CodecContext& context, BitInStream& bits, Rv34SliceInfo* info);
