#pragma once

#include <stdint.h>

#include <string>
#include <string_view>

// How the pixels of a row lie in memory. The low byte is the number of bytes for each pixel; a fourth one is dropped.
enum JpegPixelFormat { kJpegGray = 1, kJpegRgb = 3, kJpegRgba = 4, kJpegAbgr = 0x104 };

struct JpegCompressParams {
  const uint8_t* srcdata = nullptr;  // the first row
  int width = 0;
  int height = 0;
  int64_t stride = 0;  // bytes from row to row
  int format = kJpegRgb;
  int quality = 90;      // 0 to 100
  int density_unit = 1;  // dots per inch
  int x_density = 300;
  int y_density = 300;
  bool optimize_coding = false;
  bool progressive = false;
  bool chroma_downsampling = true;
  std::string_view xmp;  // a packet for the file, or empty
};

// Compresses pixels to a JPEG file in `output`. False, with a line of the library on standard error and an empty
// `output`, when a side is 0 or above 65500, when the packet is longer than a segment can be, or without memory. Rows
// that are shorter than `width` pixels and unknown formats end the process. Any thread.
bool CompressJpeg(const JpegCompressParams* params, std::string* output);

// The JPEG file of rows without gaps, at 300 dots per inch; empty when it cannot be made.
std::string CompressJpegToString(const uint8_t* srcdata, int width, int height, int format, int quality,
                                 bool progressive, std::string_view xmp);
