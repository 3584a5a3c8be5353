// Pairs of bytes, from the bottom line up:
//
//   n, v        n pixels of the value v; with 4 bits a pixel, its halves take turns, the high one first
//   0, 0        the line ends
//   0, 1        the picture ends
//   0, 2, x, y  go x pixels to the right and y lines up
//   0, n        n pixels follow, filled up to an even number of bytes

#include "mobiletv/video/ms_rle_decoder.h"

#include <algorithm>

int MSRleDecoder::codec_init() {
  context->pix_fmt2 = PIX_PALETTE;
  return avcodec_get_frame(*context, &picture_);
}

int MSRleDecoder::codec_frame(const uint8_t* data, int size) {
  enum { LINE_END, PICTURE_END, MOVE };
  context->set_output(picture_);
  const uint8_t* const end = data + size;
  const bool bytes = context->bits_per_coded_sample == 8;
  const int width = context->width, bottom = context->height - 1;
  int x = 0, y = bottom;
  while (y >= 0 && end - data >= 2) {
    const int run = *data++, value = *data++;
    if (run == 0 && value == PICTURE_END) break;
    if (run == 0 && value == LINE_END) {
      x = 0;
      --y;
      continue;
    }
    if (run == 0 && value == MOVE) {
      x += *data++;  // at the end, a zero of the packet's padding
      y -= *data++;
      continue;
    }
    const int count = run > 0 ? run : value;
    if (y == bottom && x + count > width) return -1;
    int visible = std::min(count, width - x);
    uint8_t* const pixels = picture_.planes[0] + y * picture_.linesize + x;
    x += count;
    if (run > 0) {
      const uint8_t pair[] = {uint8_t(bytes ? value : value >> 4), uint8_t(bytes ? value : value & 15)};
      for (int i = 0; i < visible; ++i) pixels[i] = pair[i % 2];
      continue;
    }
    // Literals that are cut off are drawn as far as they go.
    const int stored = bytes ? count : (count + 1) / 2, left = end - data;
    if (left < stored) visible = std::min(visible, bytes ? left : 2 * left);
    for (int i = 0; i < visible; ++i) pixels[i] = bytes ? data[i] : i % 2 ? data[i / 2] & 15 : data[i / 2] >> 4;
    data += stored + stored % 2;
  }
  return size;
}
