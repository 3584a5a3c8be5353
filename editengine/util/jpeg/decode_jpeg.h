#pragma once

#include <stdint.h>
#include <stdio.h>

#include <string>
#include <vector>

#include "jpeglib.h"

// What a JPEG file holds, read for tests with the stock library, which ends the process when the file is damaged.
struct DecodedJpeg {
  explicit DecodedJpeg(const std::string& file) {
    jpeg_error_mgr errors;
    jpeg_decompress_struct cinfo;
    cinfo.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&cinfo);
    jpeg_mem_src(&cinfo, reinterpret_cast<const uint8_t*>(file.data()), file.size());
    jpeg_save_markers(&cinfo, JPEG_APP0 + 1, 0xFFFF);
    jpeg_read_header(&cinfo, TRUE);
    components = cinfo.num_components;
    is_progressive = cinfo.progressive_mode;
    if (cinfo.saw_JFIF_marker && cinfo.density_unit == 1 && cinfo.X_density == cinfo.Y_density) dpi = cinfo.X_density;
    for (auto* marker = cinfo.marker_list; marker; marker = marker->next) {
      app1.emplace_back(reinterpret_cast<const char*>(marker->data), marker->data_length);
    }
    cinfo.out_color_space = JCS_RGB;
    jpeg_start_decompress(&cinfo);
    width = cinfo.output_width;
    height = cinfo.output_height;
    rgb.resize(size_t{3} * width * height);
    while (cinfo.output_scanline < cinfo.output_height) {
      JSAMPROW row = &rgb[size_t{3} * width * cinfo.output_scanline];
      jpeg_read_scanlines(&cinfo, &row, 1);
    }
    jpeg_finish_decompress(&cinfo);
    jpeg_destroy_decompress(&cinfo);
  }

  std::vector<int> Pixel(int x, int y) const {
    const uint8_t* pixel = &rgb[size_t{3} * (size_t{1} * y * width + x)];
    return {pixel[0], pixel[1], pixel[2]};
  }

  int width, height, components;
  bool is_progressive;
  int dpi = 0;
  std::vector<std::string> app1;  // the contents of each such segment
  std::vector<uint8_t> rgb;
};
