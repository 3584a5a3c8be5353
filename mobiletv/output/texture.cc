#include "mobiletv/output/texture.h"

#include <GLES2/gl2.h>
#include <string.h>

#include <bit>

int Texture::create(int width, int height) {
  free();
  const int limit = largest_side();
  if (width < 1 || height < 1 || width > limit || height > limit) return -1;
  width_ = std::bit_ceil(static_cast<uint32_t>(width));
  height_ = std::bit_ceil(static_cast<uint32_t>(height));
  pixels_ = std::make_unique<uint8_t[]>(4 * width_ * height_);
  surface_ = {pixels_.get(), width, height, {4, 4 * width_, PIX_RGBA}};
  name_ = create_smooth_texture();
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width_, height_, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  return 0;
}

void Texture::free() {
  if (name_ != 0) glDeleteTextures(1, &name_);
  name_ = 0;
  surface_ = {};
  pixels_.reset();
}

void Texture::upload() {
  // Against texture bleeding where the picture is enlarged, its last column and row lie beside it once more.
  int rows = surface_.height;
  if (surface_.width < width_) {
    for (int y = 0; y < rows; ++y) memcpy(surface_.at(surface_.width, y), surface_.at(surface_.width - 1, y), 4);
  }
  if (rows < height_) {
    memcpy(surface_.at(0, rows), surface_.at(0, rows - 1), 4 * width_);
    ++rows;
  }
  glBindTexture(GL_TEXTURE_2D, name_);
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width_, rows, GL_RGBA, GL_UNSIGNED_BYTE, pixels_.get());
}

int Texture::largest_side() {
  int side = 0;
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &side);
  return side;
}

uint32_t create_smooth_texture() {
  uint32_t name = 0;
  glGenTextures(1, &name);
  glBindTexture(GL_TEXTURE_2D, name);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  return name;
}
