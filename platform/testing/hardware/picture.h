#pragma once

#include <stdint.h>

#include <string>
#include <vector>

namespace platform {

// What a screen shows: one 0xRRGGBB for each pixel, row by row.
struct Picture {
  int width = 0;
  int height = 0;
  std::vector<uint32_t> pixels;

  uint32_t At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x]; }
  void SavePng(const std::string& path) const;
};

}  // namespace platform
