#pragma once

#include <stdint.h>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/codec_base/codec_context.h"

// How Windows containers and BMP files describe pictures (BITMAPINFOHEADER), all little endian:
//
//   size of this header   32 bits
//   width, height         32 each; a negative height: rows are stored from the top
//   planes                16, always 1
//   bits a pixel          16
//   codec                 32: four letters, or 0 plain, 1 and 2 run lengths, 3 plain with masks
//   image size, resolutions, colours used and important
//                         32 each
//   masks                 with codec 3: the bits of red, green and blue in a pixel, 32 bits each
//   the codec's header    up to 8 bits a pixel: the palette, 32 bits a colour

// Reads the structure of `size` bytes at the input's position into the stream and goes to its end. A codec that the
// player doesn't know leaves codec_id 0.
void get_bmp_header(ByteInStream& input, CodecContext& stream, int size);
