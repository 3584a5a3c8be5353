#pragma once

#include <stdint.h>

// What a stream holds, in the player's own numbering: video below 0x10000, sound below 0x17000, then subtitles.
enum CodecId : uint32_t {
  CODEC_NONE = 0,

  CODEC_MPEG1 = 1,
  CODEC_MPEG2 = 2,
  CODEC_JPEG = 8,
  CODEC_MPEG4 = 13,
  CODEC_RAW = 14,      // rows from the top, in the pixel format that the container gives
  CODEC_RAW_DIB = 15,  // rows from the bottom
  CODEC_MSMPEG4_V1 = 16,
  CODEC_MSMPEG4_V2 = 17,
  CODEC_MSMPEG4_V3 = 18,
  CODEC_WMV1 = 19,
  CODEC_WMV2 = 20,
  CODEC_H264 = 29,
  CODEC_CINEPAK = 45,
  CODEC_MSRLE = 47,
  CODEC_MSVIDEO1 = 48,
  CODEC_RV30 = 72,
  CODEC_RV40 = 73,
  CODEC_VC1 = 74,
  CODEC_CAVS = 91,

  // PCM: signed, unsigned or float, bits, byte order
  CODEC_PCM_S16LE = 0x10000,
  CODEC_PCM_S16BE,
  CODEC_PCM_U16LE,
  CODEC_PCM_U16BE,
  CODEC_PCM_S8,
  CODEC_PCM_U8,
  CODEC_PCM_MULAW,
  CODEC_PCM_ALAW,
  CODEC_PCM_S32LE,
  CODEC_PCM_S32BE,
  CODEC_PCM_U32LE,
  CODEC_PCM_U32BE,
  CODEC_PCM_S24LE,
  CODEC_PCM_S24BE,
  CODEC_PCM_U24LE,
  CODEC_PCM_U24BE,
  CODEC_PCM_S24DAUD,  // of digital cinema
  CODEC_PCM_F32BE = 0x10014,
  CODEC_PCM_F32LE,

  CODEC_AMR_NB = 0x12000,
  CODEC_MP2 = 0x15000,
  CODEC_MP3 = 0x15001,
  CODEC_AAC = 0x15002,
  CODEC_AC3 = 0x15003,
  CODEC_DTS = 0x15004,
  CODEC_WMA1 = 0x15007,
  CODEC_WMA2 = 0x15008,
  CODEC_FLAC = 0x1500E,
  CODEC_COOK = 0x15016,
  CODEC_EAC3 = 0x1502B,

  CODEC_DVD_SUBTITLE = 0x17000,
  CODEC_DVB_SUBTITLE = 0x17001,
  CODEC_TELETEXT = 0x17007,
  CODEC_ARIB_CAPTION = 0x17008,
  CODEC_EIA608 = 0x17009,
};

enum CodecType : int {
  CODEC_TYPE_NONE = -1,  // unknown, or a stream that is ignored
  CODEC_TYPE_VIDEO = 0,
  CODEC_TYPE_AUDIO = 1,
  CODEC_TYPE_SUBTITLE = 3,
};

constexpr CodecType codec_type_of(uint32_t codec_id) {
  if (codec_id == CODEC_NONE) return CODEC_TYPE_NONE;
  if (codec_id < 0x10000) return CODEC_TYPE_VIDEO;
  return codec_id < 0x17000 ? CODEC_TYPE_AUDIO : CODEC_TYPE_SUBTITLE;
}
