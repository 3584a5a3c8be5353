#pragma once

#include <stdint.h>

#include "mobiletv/codec_base/frame.h"

// Where the samples of a 4:2:0 picture lie, or of one of its fields.
struct PicturePlanes {
  PicturePlanes() = default;
  PicturePlanes(const AVFrame2& frame, int width, int height, int border = 0)
      : samples{frame.planes[0], frame.planes[1], frame.planes[2]},
        stride(frame.linesize),
        width(width),
        height(height),
        border(border) {}

  // Every other line, from the first or the second on.
  PicturePlanes field(bool bottom) const {
    PicturePlanes field = *this;
    for (uint8_t*& plane : field.samples) plane += bottom ? stride : 0;
    field.stride *= 2;
    field.height /= 2;
    return field;
  }

  // The first sample of a macroblock's block: 0 to 3 are luma, 4 is U and 5 is V.
  uint8_t* block(int column, int row, int index) const {
    if (index > 3) return samples[index - 3] + 8 * row * stride + 8 * column;
    return samples[0] + (16 * row + 8 * (index >> 1)) * stride + 16 * column + 8 * (index & 1);
  }

  uint8_t* samples[3] = {};
  int stride = 0;             // of all three
  int width = 0, height = 0;  // of luma: what may be predicted from
  int border = 0;             // around luma, which repeats the outermost samples; around chroma, half of it
};
