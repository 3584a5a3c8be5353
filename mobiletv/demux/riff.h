#pragma once

#include <stdint.h>

#include "mobiletv/base/byte_in_stream.h"

// WAV and AVI files are a "RIFF" chunk, whose body begins with four letters for the kind of file and goes on with
// further chunks:
//
//   type   four letters
//   size   of the body, 32 bits, little endian
//   body   with a byte behind it if its size is odd
struct RiffChunk {
  uint32_t type = 0;
  uint32_t size = 0;
  int64_t start = 0;  // of the body
  int64_t end = 0;    // where the next chunk begins
};

// The kind of a RIFF file, whose first chunk then comes next; 0 when the file is none.
uint32_t read_riff_kind(ByteInStream& input);

// Reads the header of the next chunk, or of the next one of this type. False at the end.
bool read_riff_chunk(ByteInStream& input, RiffChunk* chunk);
bool find_riff_chunk(ByteInStream& input, uint32_t type, RiffChunk* chunk);
