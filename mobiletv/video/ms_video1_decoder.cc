// A packet is a row of blocks, all words little endian:
//
//   84xx to 87xx      this block and others stay as they were: so many in all as the low 10 bits say
//   below 8000        16 flags, one for each pixel, the bottom left first; then the colours
//   others            the whole block has this colour
//
// There are two colours, for set and clear flags; or eight, two for each quarter of the block. Of 16-bit colours, the
// first one's top bit says that there are eight. 8-bit colours take one byte; there, flags from 9000 on announce eight.

#include "mobiletv/video/ms_video1_decoder.h"

#include <string.h>

#include <algorithm>

namespace {

// How many colours follow a block's first word. The first one starts at `data`. 0: the word is the colour.
int count_colours(uint16_t, uint32_t word, const uint8_t* data) {
  if (word >= 0x8000) return 0;
  return data[1] & 0x80 ? 8 : 2;
}
int count_colours(uint8_t, uint32_t word, const uint8_t*) { return word < 0x8000 ? 2 : word < 0x9000 ? 0 : 8; }

}  // namespace

int MSVideo1Decoder::codec_init() {
  context->pix_fmt2 = context->palette ? PIX_PALETTE : PIX_RGB555;
  return avcodec_get_frame(*context, &picture_);
}

int MSVideo1Decoder::codec_frame(const uint8_t* data, int size) {
  if (context->pix_fmt2 == PIX_PALETTE) {
    decode_blocks<uint8_t>(data, size);
  } else {
    decode_blocks<uint16_t>(data, size);
  }
  context->set_output(picture_);
  return size;
}

template <typename Pixel>
void MSVideo1Decoder::decode_blocks(const uint8_t* data, int size) {
  const uint8_t* const end = data + size;
  const int across = context->width / 4, down = context->height / 4;
  for (int block = 0; block < across * down && end - data >= 2; ++block) {
    const uint32_t word = data[0] | data[1] << 8;
    data += 2;
    if ((word & 0xFC00) == 0x8400) {
      block += std::max<int>(word & 0x3FF, 1) - 1;
      continue;
    }
    const int count = count_colours(Pixel{}, word, data);
    const int bytes = count * sizeof(Pixel);
    if (bytes > end - data) return;
    Pixel colours[8] = {Pixel(word), Pixel(word)};
    memcpy(colours, data, bytes);
    data += bytes;
    if (count < 8) {
      for (int i = 2; i < 8; ++i) colours[i] = colours[i % 2];
    }

    const int bottom = (down - block / across) * 4 - 1, left = block % across * 4;
    for (int y = 0; y < 4; ++y) {
      Pixel* const line = reinterpret_cast<Pixel*>(picture_.planes[0] + (bottom - y) * picture_.linesize) + left;
      for (int x = 0; x < 4; ++x) {
        const int quarter = y / 2 * 2 + x / 2;
        const bool flag = word >> (4 * y + x) & 1;
        line[x] = colours[2 * quarter + !flag];
      }
    }
  }
}
