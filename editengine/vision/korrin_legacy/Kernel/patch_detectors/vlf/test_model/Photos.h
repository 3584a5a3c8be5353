/*
 * Loads test pictures from disk, colour photographs from binary PPM files and small grey crops
 * from an array of doubles. Both functions read everything first and check the stream once at the
 * end, which suffices because a failed stream stays failed.
 */
#pragma once

#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "images/eim/ByteImage.h"
#include "images/eim/RGBByteImage.h"

// One of the photographs of face_test_data.
inline eim_RGBByteImage vlf_testPhoto(const std::string& nameA) {
  std::ifstream file(FACE_TEST_DATA "/photos/" + nameA + ".ppm", std::ios::binary);
  std::string format;
  int32 width = 0, height = 0, maximum = 0;
  file >> format >> width >> height >> maximum;
  // Skips the single whitespace after the maximum; the next byte already belongs to the first
  // pixel.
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

// The small pictures of face_test_data: 100 faces, then 100 others.
inline std::vector<eim_ByteImage> vlf_testCrops() {
  constexpr int32 kHeaderSize = 80, kSide = 25;
  std::ifstream file(FACE_TEST_DATA "/photos/crops.npy", std::ios::binary);
  file.seekg(kHeaderSize);
  std::vector<eim_ByteImage> crops(200);
  for (eim_ByteImage& crop : crops) {
    crop.size(kSide, kSide);
    for (uint8& pixel : crop) {
      double light = 0;
      // Takes the bytes as they are, so the file must hold doubles in the machine's own format.
      file.read(reinterpret_cast<char*>(&light), sizeof light);
      pixel = ebs_toInt32(light * 255 + 0.5);
    }
  }
  if (!file) throw std::runtime_error("no crops");
  return crops;
}
