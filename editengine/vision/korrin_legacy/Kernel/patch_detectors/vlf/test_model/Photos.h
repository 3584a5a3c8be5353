#pragma once

#include <fstream>
#include <stdexcept>
#include <string>

#include "images/eim/RGBByteImage.h"

// One of the photographs of face_test_data.
inline eim_RGBByteImage vlf_testPhoto(const std::string& nameA) {
  std::ifstream file(FACE_TEST_DATA "/photos/" + nameA + ".ppm", std::ios::binary);
  std::string format;
  int32 width = 0, height = 0, maximum = 0;
  file >> format >> width >> height >> maximum;
  file.get();
  eim_RGBByteImage photo(width, height);
  for (auto& pixel : photo) {
    pixel.rE = file.get();
    pixel.gE = file.get();
    pixel.bE = file.get();
  }
  if (format != "P6" || maximum != 255 || !file) throw std::runtime_error("no photograph " + nameA);
  return photo;
}
