#pragma once

#include <stdint.h>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/base/set.h"

// What MP3 files say of themselves.
//
// ID3v1, the last 128 bytes of the file:
//
//   "TAG"; title, artist and album, 30 bytes each; year, 4; comment, 30; genre, a byte
//
// ID3v2, before the sound:
//
//   "ID3"; version, revision and flags, a byte each; size of the rest, 4 x 7 bits (synchsafe)
//   an extended header, if the flags say so
//   frames: identifier, 4 letters; size, 32 bits, in version 4 4 x 7 bits; flags, 16 bits
//           in version 2: 3 letters, 24 bits, no flags
//
// Frames that begin with "T" hold a byte for the character set and a text; "TXXX" a name and a text.

// Reads the tag at the input's position into the map. 0, or -1 when there is none.
int id3v1_parse(ByteInStream& input, StringMap* metadata);

// The same for the tag at the file's start. Returns where it ends, or -1.
int64_t id3v2_parse(ByteInStream& input, StringMap* metadata);
