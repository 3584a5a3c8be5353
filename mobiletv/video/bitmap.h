#pragma once

#include "mobiletv/codec_base/frame.h"

// A picture of the player's own surfaces. Whatever way its pixels lie in memory, the pixel at x, y is at
// planes[0] + x * step + y * linesize.
struct BitMap : AVFrame2 {
  int step = 0;  // bytes from a pixel to the next in its line; negative from the right
  int width = 0;
  int height = 0;
  PixelFormat2 format;

  // Stores the picture in another pixel format, turned in memory as `rotation` says (BLIT_ flags), so that it can be
  // copied line by line onto a surface that lies so. The picture itself stays as it is. The new format must be RGB; a
  // planar picture is stored upright.
  void rotate_bmp(PixelFormat2 new_format, uint32_t rotation);
};
