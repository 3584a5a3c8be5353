#pragma once

#include "mobiletv/base/pixel_format.h"
#include "mobiletv/codegen/code_compiler.h"

// Kernels with which the user interface draws into a frame buffer. All generators take how it is laid out: the bytes
// from a pixel to the next and from a line to the next, and the format. Both steps can be negative, and the step can be
// the longer one: then columns lie side by side, as on a screen that is turned by a quarter.
//
// Widths and heights are at least 1. Colours are 0x00RRGGBB. Pixels of 2 and 4 bytes lie at multiples of their size.

class CodeDrawChar {
 public:
  // kernel(dst, coverage, width, height, coverage_stride, color): mixes the colour into each pixel by a byte of
  // coverage, 0 for nothing to 255 for the colour alone.
  static void do_draw(CodeContext*, int step, int stride, PixelFormat2 format);
};

class CodeDrawPattern {
 public:
  // kernel(dst, pattern, width, count, color): a word of the pattern is a line of pixels, of which those with set bits
  // get the colour, the first for the lowest bit. Width is at most 32. Orientation 1 draws columns in place of lines, 2
  // is 0 with left and right exchanged, 3 is 1 with top and bottom exchanged.
  static void do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int orientation);
};

enum FillMode { FILL_SOLID, FILL_DOTS, FILL_INVERT };

class CodeFillRect {
 public:
  // kernel(dst, width, height, color). Dots are every other pixel, as on a chessboard.
  static void do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int mode);
};

enum BitmapMode { BITMAP_COPY, BITMAP_DOTS, BITMAP_AND, BITMAP_OR, BITMAP_XOR, BITMAP_KEY };

class CodeDrawBmp {
 public:
  // kernel(dst, src, width, height, src_stride, key). The bitmap has the format of the frame buffer and runs the same
  // way; only the longer of its steps is its own: src_stride. BITMAP_KEY leaves out pixels of the colour `key`.
  static void do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int mode);
};
