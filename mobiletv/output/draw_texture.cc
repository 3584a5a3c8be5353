#include "mobiletv/output/draw_texture.h"

#include <EGL/egl.h>
#include <GLES/gl.h>
#include <GLES/glext.h>

void draw_texture_es1(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                      const Rect_zorv& destination) {
  static const auto draw = reinterpret_cast<PFNGLDRAWTEXIOESPROC>(eglGetProcAddress("glDrawTexiOES"));
  // OpenGL counts rows from the bottom of the window, and from the picture's first row in the texture.
  const GLint crop[] = {source.left, source.bottom, source.width(), -source.height()};
  glEnable(GL_TEXTURE_2D);
  glBindTexture(GL_TEXTURE_2D, texture.name());
  glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_CROP_RECT_OES, crop);
  draw(destination.left, window.height - destination.bottom, 0, destination.width(), destination.height());
}
