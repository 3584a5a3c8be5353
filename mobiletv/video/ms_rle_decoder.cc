// Pairs of bytes, from the bottom line up:
//
//   n, v        n pixels of the value v; with 4 bits a pixel, its halves take turns, the high one first
//   0, 0        the line ends
//   0, 1        the picture ends
//   0, 2, x, y  go x pixels to the right and y lines up
//   0, n        n pixels follow, filled up to an even number of bytes

#include "mobiletv/video/ms_rle_decoder.h"

#include "mobiletv/base/byte_in_stream.h"

int MSRleDecoder::codec_init() {
  context->pix_fmt2 = PIX_PALETTE;
  return avcodec_get_frame(*context, &picture_);
}

int MSRleDecoder::codec_frame(const uint8_t* data, int size) {
  enum { LINE_END, PICTURE_END, MOVE };
  context->set_output(picture_);
  MemInStream input(data, size);
  const bool bytes = context->bits_per_coded_sample == 8;
  const int width = context->width, bottom = context->height - 1;
  int x = 0, y = bottom;
  while (y >= 0) {
    const int run = input.get_byte();
    int value = input.get_byte();
    if (input.ended() || (run == 0 && value == PICTURE_END)) break;
    if (run == 0 && value == LINE_END) {
      x = 0;
      --y;
      continue;
    }
    if (run == 0 && value == MOVE) {
      x += input.get_byte();
      y -= input.get_byte();
      continue;
    }
    const bool is_run = run > 0;
    const int count = is_run ? run : value;
    if (y == bottom && x + count > width) return -1;
    uint8_t* const line = picture_.planes[0] + y * picture_.linesize;
    for (int i = 0; i < count; ++i, ++x) {
      const bool second = !bytes && i % 2;
      if (!is_run && !second) value = input.get_byte();
      if (input.ended()) return size;
      if (x < width) line[x] = bytes ? value : second ? value & 15 : value >> 4;
    }
    const int literal_bytes = bytes ? count : (count + 1) / 2;
    if (!is_run && literal_bytes % 2) input.get_byte();
  }
  return size;
}
