#pragma once

#include "mobiletv/codec_base/codec_context.h"

// Decodes the first video codec of Windows: blocks of 4x4 pixels with one, two or eight colours, from the bottom left.
// Each packet changes the one picture. Pixels are indices when the stream has a palette, else of 16 bits.
class MSVideo1Decoder : public Decoder {
 public:
  int codec_init() override;
  int codec_frame(const uint8_t* data, int size) override;

 private:
  template <typename Pixel>
  void decode_blocks(const uint8_t* data, int size);

  AVFrame2 picture_;
};
