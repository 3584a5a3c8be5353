#include "mobiletv/video/bitmap.h"

#include <stdlib.h>

#include <utility>

#include "mobiletv/kernels/code_blit.h"

namespace {

// These change how a picture is described and leave its pixels where they are.

void transpose(BitMap* bitmap) {
  std::swap(bitmap->step, bitmap->linesize);
  std::swap(bitmap->width, bitmap->height);
}

void mirror(BitMap* bitmap, uint32_t flags) {
  if (flags & BLIT_MIRROR) {
    bitmap->planes[0] += (bitmap->width - 1) * bitmap->step;
    bitmap->step = -bitmap->step;
  }
  if (flags & BLIT_FLIP) {
    bitmap->planes[0] += (bitmap->height - 1) * bitmap->linesize;
    bitmap->linesize = -bitmap->linesize;
  }
}

// Describes the memory as an upright picture. Returns how the actual one was turned to become that.
uint32_t make_upright(BitMap* bitmap) {
  uint32_t rotation = 0;
  if (abs(bitmap->step) > abs(bitmap->linesize)) {
    rotation = BLIT_TRANSPOSE;
    transpose(bitmap);
  }
  if (bitmap->step < 0) rotation |= BLIT_MIRROR;
  if (bitmap->linesize < 0) rotation |= BLIT_FLIP;
  mirror(bitmap, rotation);
  return rotation;
}

// Undoes the rotation `from`, then turns as `to` says.
uint32_t rotation_between(uint32_t from, uint32_t to) {
  const uint32_t transposed = (from ^ to) & BLIT_TRANSPOSE;
  const bool mirror = from & BLIT_MIRROR, flip = from & BLIT_FLIP;
  const uint32_t undone =
      transposed ? mirror * BLIT_FLIP | flip * BLIT_MIRROR : mirror * BLIT_MIRROR | flip * BLIT_FLIP;
  return transposed | (undone ^ (to & (BLIT_MIRROR | BLIT_FLIP)));
}

}  // namespace

void BitMap::rotate_bmp(PixelFormat2 new_format, uint32_t rotation) {
  BitMap turned;
  turned.format = new_format;
  turned.width = width;
  turned.height = height;
  if (rotation & BLIT_TRANSPOSE) std::swap(turned.width, turned.height);
  avcodec_alloc_buffer(&turned, new_format, turned.width, turned.height, 0, 0);
  turned.step = (new_format.bits() + 7) / 8;

  const uint32_t old_rotation = make_upright(this);
  BlitConfig config = {};
  config.dst_width = turned.width;
  config.dst_height = turned.height;
  config.dst_stride = turned.linesize;
  config.dst_format = new_format;
  config.src_width = width;
  config.src_height = height;
  config.src_stride = linesize;
  config.src_format = format;
  config.transform = rotation_between(old_rotation, rotation);
  code_blit(turned.planes, planes, config);

  mirror(&turned, rotation);
  if (rotation & BLIT_TRANSPOSE) transpose(&turned);
  *this = std::move(turned);
}
