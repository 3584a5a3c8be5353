#pragma once

#include <stdint.h>

// How the pixels of a picture lie in memory, as one number that decoders, containers and the display exchange.
//
//   bits 0 to 2   0 grey, 1 indices of a palette, 2 RGB, 4 YUV
//   bit 3         grey: 0 is white; RGB: red in the lowest bits; two planes: V before U
//   bit 4         U and V were exchanged when the plane pointers were set; nobody else minds
//   bits 5-7      planes: 1, 2 (semi-planar: Y; U and V in turns) or 3
//   bits 8-15     bits per pixel, of the first plane if there are several
//   bits 16-27    RGB: the widths of red, green and blue, 4 bits each
//                 planes: chroma subsampling, log2 of the pixels that share a sample across and down; log2 of how many
//                 times longer a luma line is than a chroma line
//                 packed YUV of 16 bits: the place of U among the four bytes of two pixels (0 UYVY, 1 YUYV, 2 VYUY,
//                 3 YVYU)
//   bits 28-31    log2 of the bytes from a chroma sample to the next of its kind
struct PixelFormat2 {
  uint32_t code = 0;

  constexpr PixelFormat2() = default;
  constexpr PixelFormat2(uint32_t code) : code(code) {}
  constexpr operator uint32_t() const { return code; }

  constexpr bool is_palette() const { return (code & 7) == 1; }
  constexpr bool is_rgb() const { return code & 2; }
  constexpr bool is_yuv() const { return code & 4; }
  constexpr bool is_reversed() const { return code & 8; }
  constexpr int planes() const { return code >> 5 & 7; }
  constexpr int bits() const { return code >> 8 & 0xFF; }
  constexpr int chroma_shift_x() const { return code >> 16 & 15; }
  constexpr int chroma_shift_y() const { return code >> 20 & 15; }
  constexpr int chroma_stride_shift() const { return code >> 24 & 15; }
  constexpr int chroma_step_shift() const { return code >> 28; }

  // The bytes from a chroma line to the next, where those of luma have this distance. Where lines are as long as an odd
  // width, the last pixel has chroma samples of its own.
  constexpr int chroma_linesize(int linesize) const {
    const int shared = 1 << chroma_shift_x();
    return ((linesize + shared - 1) & -shared) >> chroma_stride_shift();
  }
};

constexpr PixelFormat2 PIX_GREY = 0x820;
constexpr PixelFormat2 PIX_PALETTE = 0x821;
constexpr PixelFormat2 PIX_RGB555 = 0x5551022;
constexpr PixelFormat2 PIX_RGB24 = 0x8881822;
constexpr PixelFormat2 PIX_RGB32 = 0x8882022;  // words 0x00RRGGBB
constexpr PixelFormat2 PIX_RGB = 0x888182A;    // bytes R, G and B
constexpr PixelFormat2 PIX_RGBA = 0x888202A;   // bytes R, G, B and another
constexpr PixelFormat2 PIX_YUV420 = 0x110864;  // the chroma planes share lines as long as those of luma
constexpr PixelFormat2 PIX_YUV420_COMPACT = 0x1110864;
constexpr PixelFormat2 PIX_YUV420_TWO_PLANES = 0x10110844;

// The components of a pixel word.
struct RgbInfo {
  uint32_t width[3];  // of red, green and blue, in bits
  uint32_t shift[3];  // of their lowest bits
  uint32_t mask[3];
};

// Formats of several planes count as words that a pixel's samples are put into.
constexpr void pix_fmt_to_rgb(PixelFormat2 format, RgbInfo* info) {
  uint32_t shift = 0;
  for (int i = 0; i < 3; ++i) {
    const int component = format.is_reversed() ? i : 2 - i;  // from the lowest bits up
    const uint32_t width = format.planes() > 1 ? format.bits() : format.code >> (16 + 4 * component) & 15;
    info->width[component] = width;
    info->shift[component] = shift;
    const uint32_t ones = width < 32 ? (1u << width) - 1 : ~0u;
    info->mask[component] = shift < 32 ? ones << shift : 0;
    shift += width;
  }
}
