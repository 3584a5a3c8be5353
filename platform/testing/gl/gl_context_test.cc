#include "platform/testing/gl/gl_context.h"

#include <GLES/gl.h>
#include <GLES2/gl2.h>
#include <gtest/gtest.h>

#include <array>

namespace platform {
namespace {

using Pixel = std::array<uint8_t, 4>;

Pixel ReadPixel(int x, int y) {
  Pixel pixel;
  glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
  return pixel;
}

// The lower left half of the surface.
const float kTriangle[] = {-1, -1, 1, -1, -1, 1};

TEST(GlContext, DrawsWithShaders) {
  GlContext context(2, 32, 16);
  const GLuint program = glCreateProgram();
  const std::pair<GLenum, const char*> shaders[] = {
      {GL_VERTEX_SHADER, "attribute vec2 p; void main() { gl_Position = vec4(p, 0.0, 1.0); }"},
      {GL_FRAGMENT_SHADER, "void main() { gl_FragColor = vec4(1.0, 0.2, 0.4, 0.6); }"}};
  for (const auto& [type, source] : shaders) {
    const GLuint shader = glCreateShader(type);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
  }
  glBindAttribLocation(program, 0, "p");
  glLinkProgram(program);
  glUseProgram(program);
  glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, kTriangle);
  glEnableVertexAttribArray(0);
  glClear(GL_COLOR_BUFFER_BIT);
  glDrawArrays(GL_TRIANGLES, 0, 3);
  EXPECT_EQ(ReadPixel(2, 2), (Pixel{255, 51, 102, 153}));
  EXPECT_EQ(ReadPixel(29, 13), (Pixel{0, 0, 0, 0}));
}

TEST(GlContext, DrawsWithTheFixedPipeline) {
  GlContext context(1, 32, 16);
  glColor4f(0.2f, 1, 0.4f, 0.6f);
  glEnableClientState(GL_VERTEX_ARRAY);
  glVertexPointer(2, GL_FLOAT, 0, kTriangle);
  glClear(GL_COLOR_BUFFER_BIT);
  glDrawArrays(GL_TRIANGLES, 0, 3);
  EXPECT_EQ(ReadPixel(2, 2), (Pixel{51, 255, 102, 153}));
  EXPECT_EQ(ReadPixel(29, 13), (Pixel{0, 0, 0, 0}));
}

}  // namespace
}  // namespace platform
