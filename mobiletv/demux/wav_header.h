#pragma once

#include <stdint.h>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/codec_base/codec_context.h"

// How Windows containers describe sound. WAV, AVI, ASF and Matroska files hold a WAVEFORMATEX, all little endian:
//
//   format tag             16 bits
//   channels               16
//   sample rate            32
//   bytes a second         32
//   block size             16
//   bits a sample          16, if the structure has 16 bytes or more
//   size of what follows   16, if it has 18 or more
//   an extension           with format tag 0xFFFE: bits that count (16), speakers (32), and an identifier (128) that
//                          begins with the true format tag
//   the codec's header

// Reads the structure of `size` bytes at the input's position into the stream and goes to its end. A codec that the
// player doesn't know leaves codec_id 0.
void get_wav_header(ByteInStream& input, CodecContext& stream, int size);

// The codec of linear PCM with so many bits in the byte order of `codec_id`, or 0 when there is none. Other codecs stay
// as they are.
uint32_t pcm_adjust_id(uint32_t codec_id, int bits);
