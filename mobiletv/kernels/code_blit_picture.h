#pragma once

#include "mobiletv/base/pixel_format.h"

// Where the samples of one component, or whole pixels, lie in a picture.
struct BlitPlane {
  int offset;            // of the first one, from the picture's first plane
  int step, stride;      // bytes to the next one, and to the next line
  int shift_x, shift_y;  // log2 of the pixels that share one
};

// How many samples a line of so many pixels has; a column likewise.
constexpr int blit_samples(int pixels, int shift) { return ((pixels - 1) >> shift) + 1; }

// A picture as blitters see it: components, whichever planes they lie in.
struct BlitPicture {
  enum Kind { UNKNOWN, INDEXED, PACKED_RGB, PLANAR_RGB, YUV };

  BlitPicture(PixelFormat2 format, int step, int stride, const int32_t (&distance)[2]);

  int bytes() const { return bits / 8; }
  // Whether each component is a byte of its own, also in packed RGB.
  bool has_byte_components() const { return rgb.width[0] == 8 && rgb.width[1] == 8 && rgb.width[2] == 8; }
  // Whole pixels, if they are packed.
  BlitPlane pixels() const { return {0, planes[0].step, planes[0].stride, planes[0].shift_x, 0}; }

  Kind kind;
  int bits;             // of a pixel, or of a sample if each component has its own
  RgbInfo rgb;          // of a pixel word
  BlitPlane planes[3];  // of the components
};
