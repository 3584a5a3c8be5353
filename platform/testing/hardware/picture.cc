#include "platform/testing/hardware/picture.h"

#include <png.h>

#include <stdexcept>

void platform::Picture::SavePng(const std::string& path) const {
  std::vector<uint8_t> bytes;
  for (uint32_t pixel : pixels) {
    for (int shift : {16, 8, 0}) bytes.push_back(pixel >> shift & 255);
  }
  png_image image = {};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_RGB;
  if (!png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr))
    throw std::runtime_error(image.message);
}
