#pragma once

#include <stdint.h>

#include <vector>

#include "mobiletv/output/texture.h"
#include "mobiletv/output/video_picture.h"
#include "mobiletv/output/window.h"

// Draws with the shaders of OpenGL ES 2.0: textures as they are, and pictures of three YUV planes, whose colours are
// converted to RGB while they are drawn.
class EGLHelper {
 public:
  EGLHelper() = default;
  EGLHelper(const EGLHelper&) = delete;
  EGLHelper& operator=(const EGLHelper&) = delete;
  ~EGLHelper();

  // 0, or -1 when textures cannot be drawn.
  int build_programs();

  void draw_texture(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                    const Rect_zorv& destination);

  // Uploads a picture. -1 when it cannot be drawn like this.
  int update_frame(const VideoPicture& picture);
  // Draws the one that was uploaded last.
  void draw_frame(const OutputWindow& window, const Rect_zorv& destination);

 private:
  void upload_plane(const uint8_t* pixels, int linesize, int width, int height);

  uint32_t texture_program_ = 0;
  uint32_t frame_program_ = 0;
  uint32_t planes_[3] = {};  // textures, for pictures of this format and size
  PixelFormat2 format_;
  int width_ = 0;
  int height_ = 0;
  uint32_t orientation_ = 0;
  bool full_range_ = false;
  std::vector<uint8_t> rows_;
};
