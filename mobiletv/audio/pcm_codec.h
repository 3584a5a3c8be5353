#pragma once

#include <stdint.h>

#include "mobiletv/codec_base/codec_context.h"

// Sound that isn't compressed, or only by G.711 (A-law, mu-law), as files and network streams have it. Both codecs
// accept any id of a PCM format and refuse all others. The player's own sound has 16 bits in the machine's byte order.

struct PcmInfo {
  uint32_t codec_id;
  uint8_t bits;  // of a sample
  bool is_unsigned;
  bool big_endian;
  bool is_float;
};

// Null when the id is not of a PCM format.
const PcmInfo* pcm_find_info(uint32_t codec_id);

struct PcmContext {
  static int alaw2linear(int code);
  static int ulaw2linear(int code);

  // The codes of all 14-bit samples, the lowest first. `mask` is the code of the smallest positive sample.
  static constexpr int kLinearValues = 1 << 14;
  static void build_xlaw_table(uint8_t* table, int (*to_linear)(int), int mask);
};

class PcmDecoder : public Decoder {
 public:
  int codec_init() override;
  int codec_frame(const uint8_t* data, int size) override;

 private:
  void convert(const uint8_t* data, int count);

  const PcmInfo* info_ = nullptr;
  PoolPtr<int16_t> output_;
  int16_t xlaw_table_[256];  // of G.711 codes
};

// Takes the samples from the context's out_data[0], their size in bytes from out_linesize. Not in use today.
class PcmEncoder : public Encoder {
 public:
  int codec_init() override;
  int codec_frame(uint8_t* buffer, int room) override;

 private:
  void convert(const int16_t* samples, int count, uint8_t* to) const;

  const PcmInfo* info_ = nullptr;
  uint8_t xlaw_encode_[PcmContext::kLinearValues];
};
