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

// Draws from the bottom line up.
template <typename Pixel>
void draw_block(uint32_t flags, const Pixel* colours, int count, uint8_t* bottom_line, int linesize) {
  const int next_pair = count == 8 ? 2 : 0;  // two colours serve all quarters
  const uint32_t places = ~flags;            // the first colour is that of set flags
  for (int y = 0; y < 4; ++y) {
    const Pixel* const left = colours + y / 2 * 2 * next_pair;
    const Pixel* const right = left + next_pair;
    Pixel* const line = reinterpret_cast<Pixel*>(bottom_line - y * linesize);
    line[0] = left[places >> (4 * y) & 1];
    line[1] = left[places >> (4 * y + 1) & 1];
    line[2] = right[places >> (4 * y + 2) & 1];
    line[3] = right[places >> (4 * y + 3) & 1];
  }
}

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
  int unchanged = 0;  // so many blocks follow that stay as they were
  for (int row = down - 1; row >= 0; --row) {
    uint8_t* const bottom_line = picture_.planes[0] + (4 * row + 3) * picture_.linesize;
    for (int column = 0; column < across; ++column) {
      if (unchanged > 0) {
        --unchanged;
        continue;
      }
      if (end - data < 2) return;
      const uint32_t word = data[0] | data[1] << 8;
      data += 2;
      if ((word & 0xFC00) == 0x8400) {
        unchanged = std::max<int>(word & 0x3FF, 1) - 1;
        continue;
      }
      const int count = count_colours(Pixel{}, word, data);
      const int bytes = count * sizeof(Pixel);
      if (bytes > end - data) return;
      Pixel colours[8];
      memcpy(colours, data, sizeof colours);  // at the end, some of the packet's padding
      if (count == 0) colours[0] = colours[1] = word;
      data += bytes;
      draw_block(word, colours, count, bottom_line + 4 * column * sizeof(Pixel), picture_.linesize);
    }
  }
}
