#pragma once

// For tests of JPEG pictures, with libjpeg as the truth. Include from *_test.cc files only.

#include <jpeglib.h>
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <vector>

// Samples of up to four components, which take turns.
struct JpegSamples {
  int width = 0, height = 0, components = 0;
  std::vector<uint8_t> samples;

  uint8_t at(int x, int y, int component) const { return samples[(y * width + x) * components + component]; }
};

struct JpegOptions {
  J_COLOR_SPACE colours = JCS_YCbCr;  // of the samples and the file; CMYK samples go into YCCK files
  int h = 1, v = 1;                   // blocks of the first component in an MCU, across and down
  bool progressive = false;
  int restart = 0;  // MCUs
  int others = 1;   // blocks of the other colours in an MCU, across
  int quality = 95;
  bool coarse_black = false;  // like the other colours, not like the first
  bool many_scans = false;    // progressive: one for each coefficient
};

inline JpegSamples make_samples(int width, int height, int components) {
  JpegSamples picture = {width, height, components, {}};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      for (int i = 0; i < components; ++i) {
        picture.samples.push_back(128 + 70 * sin(x * 0.06 + i) + 40 * cos(y * 0.05 * (i + 1)) +
                                  (x / 16 + y / 16) % 2 * 9);
      }
    }
  }
  return picture;
}

inline std::vector<uint8_t> write_jpeg(JpegSamples picture, const JpegOptions& options) {
  jpeg_compress_struct jpeg;
  jpeg_error_mgr errors;
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* data = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&jpeg, &data, &size);
  jpeg.image_width = picture.width;
  jpeg.image_height = picture.height;
  jpeg.input_components = picture.components;
  jpeg.in_color_space = options.colours == JCS_YCCK ? JCS_CMYK : options.colours;
  jpeg_set_defaults(&jpeg);
  jpeg_set_colorspace(&jpeg, options.colours);
  jpeg_set_quality(&jpeg, options.quality, FALSE);
  for (int i = 0; i < jpeg.num_components; ++i) {
    const bool is_fine = i == 0 || (i == 3 && !options.coarse_black);
    jpeg.comp_info[i].h_samp_factor = is_fine ? options.h : options.others;
    jpeg.comp_info[i].v_samp_factor = is_fine ? options.v : 1;
  }
  jpeg.restart_interval = options.restart;
  if (options.progressive) jpeg_simple_progression(&jpeg);
  std::vector<jpeg_scan_info> scans = {{3, {0, 1, 2}, 0, 0, 0, 0}};
  for (int i = 0; i < 3 * 63; ++i) scans.push_back({1, {i / 63}, i % 63 + 1, i % 63 + 1, 0, 0});
  if (options.many_scans) {
    jpeg.scan_info = scans.data();
    jpeg.num_scans = scans.size();
  }
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    JSAMPROW line = &picture.samples[jpeg.next_scanline * picture.width * picture.components];
    jpeg_write_scanlines(&jpeg, &line, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  const std::vector<uint8_t> file(data, data + size);
  free(data);
  return file;
}

// The file's own components, chroma samples repeated; 1 / `reduction` of the size.
inline JpegSamples read_jpeg(const std::vector<uint8_t>& file, int reduction = 1) {
  jpeg_decompress_struct jpeg;
  jpeg_error_mgr errors;
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_decompress(&jpeg);
  jpeg_mem_src(&jpeg, file.data(), file.size());
  jpeg_read_header(&jpeg, TRUE);
  jpeg.out_color_space = jpeg.jpeg_color_space;
  jpeg.do_fancy_upsampling = FALSE;
  jpeg.scale_denom = reduction;
  jpeg_start_decompress(&jpeg);
  JpegSamples picture = {int(jpeg.output_width), int(jpeg.output_height), jpeg.output_components, {}};
  picture.samples.resize(picture.width * picture.height * picture.components);
  while (jpeg.output_scanline < jpeg.output_height) {
    JSAMPROW line = &picture.samples[jpeg.output_scanline * picture.width * picture.components];
    jpeg_read_scanlines(&jpeg, &line, 1);
  }
  jpeg_finish_decompress(&jpeg);
  jpeg_destroy_decompress(&jpeg);
  return picture;
}

// In dB; 99 when all samples are equal.
inline double psnr(const JpegSamples& a, const JpegSamples& b) {
  if (a.samples.size() != b.samples.size()) return 0;
  double squares = 0;
  for (size_t i = 0; i < a.samples.size(); ++i) squares += pow(a.samples[i] - b.samples[i], 2);
  return squares == 0 ? 99 : 10 * log10(255.0 * 255 * a.samples.size() / squares);
}
