#pragma once

#include <stdint.h>

#include "mobiletv/base/pixel_format.h"

// How containers name codecs: by four characters (FourCC), the first one lowest, or by a number. The tables know the
// codecs that the player decodes. Each ends with codec id 0.
struct CodecTag {
  uint32_t codec_id;
  uint32_t tag;
};
extern const CodecTag codec_bmp_tags[];  // pictures in Windows containers
extern const CodecTag codec_wav_tags[];  // sound there
extern const CodecTag codec_mov_tags[];  // sample entries of QuickTime and MP4 files
extern const CodecTag codec_mp4_tags[];  // object types of MPEG-4 descriptors

constexpr uint32_t fourcc(const char (&text)[5]) {
  return uint32_t{uint8_t(text[0])} | uint32_t{uint8_t(text[1])} << 8 | uint32_t{uint8_t(text[2])} << 16 |
         uint32_t{uint8_t(text[3])} << 24;
}

// The codec with this tag, capitals or not; 0 when the table doesn't have it.
uint32_t codec_get_id(const CodecTag* table, uint32_t tag);
// The usual tag of the codec, or 0.
uint32_t codec_get_tag(const CodecTag* table, uint32_t codec_id);

// The layout of raw pictures with this tag; 0 when it is unknown.
PixelFormat2 fourcc_to_pixel(uint32_t tag);
