#include "mobiletv/output/egl_helper.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <utility>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/kernels/code_blit.h"

namespace {

constexpr GLuint kPosition = 0, kTextureCoordinate = 1;

constexpr char kVertexShader[] = R"(
attribute vec4 vPosition;
attribute vec2 a_texCoord;
varying vec2 tc;
void main() {
  gl_Position = vPosition;
  tc = a_texCoord;
})";

// Coordinates of less precision would miss pixels of wide pictures.
#define PRECISION                       \
  "#ifdef GL_FRAGMENT_PRECISION_HIGH\n" \
  "precision highp float;\n"            \
  "#else\n"                             \
  "precision mediump float;\n"          \
  "#endif\n"                            \
  "varying vec2 tc;\n"

constexpr char kTextureShader[] = PRECISION R"(
uniform sampler2D Sampler;
void main() {
  gl_FragColor = vec4(texture2D(Sampler, tc).rgb, 1.0);
})";

// The colours of ITU-R BT.601, as blitters compute them: `levels` has where luma begins, and what makes luma and chroma
// as large as in JPEG files.
constexpr char kFrameShader[] = PRECISION R"(
uniform sampler2D SamplerY;
uniform sampler2D SamplerU;
uniform sampler2D SamplerV;
uniform vec3 levels;
void main() {
  float y = levels.y * (texture2D(SamplerY, tc).r - levels.x);
  float u = levels.z * (texture2D(SamplerU, tc).r - 0.501961);
  float v = levels.z * (texture2D(SamplerV, tc).r - 0.501961);
  gl_FragColor = vec4(y + 1.402 * v, y - 0.344136 * u - 0.714136 * v, y + 1.772 * u, 1.0);
})";

void check_error(const char* call) {
  while (const GLenum error = glGetError()) log_printf("error::after %s() glError(0x%x)\r\n", call, error);
}

GLuint build_shader(const char* source, GLenum type) {
  const GLuint shader = glCreateShader(type);
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint compiled = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
  if (compiled) return shader;
  char log[200] = "";
  glGetShaderInfoLog(shader, sizeof log, nullptr, log);
  log_printf("error::Could not compile shader %d:\r\n%s\r\n", type, log);
  glDeleteShader(shader);
  return 0;
}

// 0 when it cannot be built.
GLuint build_program(const char* fragment_source) {
  const GLuint vertex = build_shader(kVertexShader, GL_VERTEX_SHADER);
  const GLuint fragment = build_shader(fragment_source, GL_FRAGMENT_SHADER);
  const GLuint program = glCreateProgram();
  for (GLuint shader : {vertex, fragment}) {
    glAttachShader(program, shader);
    check_error("glAttachShader");
    glDeleteShader(shader);  // once the program is gone
  }
  glBindAttribLocation(program, kPosition, "vPosition");
  glBindAttribLocation(program, kTextureCoordinate, "a_texCoord");
  glLinkProgram(program);
  GLint linked = 0;
  glGetProgramiv(program, GL_LINK_STATUS, &linked);
  if (linked) return program;
  char log[200] = "";
  glGetProgramInfoLog(program, sizeof log, nullptr, log);
  log_printf("error::Could not link program:\r\n%s\r\n", log);
  glDeleteProgram(program);
  return 0;
}

struct Point {
  float x;
  float y;
};

// Draws a rectangle of the window with the current program. The texture's points belong to its corners: top left, top
// right, bottom left, bottom right.
void draw_rectangle(const OutputWindow& window, const Rect_zorv& rect, const Point (&texture)[4]) {
  const float left = 2.0f * rect.left / window.width - 1, right = 2.0f * rect.right / window.width - 1;
  const float top = 1 - 2.0f * rect.top / window.height, bottom = 1 - 2.0f * rect.bottom / window.height;
  const Point corners[] = {{left, top}, {right, top}, {left, bottom}, {right, bottom}};
  glViewport(0, 0, window.width, window.height);
  glEnableVertexAttribArray(kPosition);
  glEnableVertexAttribArray(kTextureCoordinate);
  glVertexAttribPointer(kPosition, 2, GL_FLOAT, GL_FALSE, 0, corners);
  glVertexAttribPointer(kTextureCoordinate, 2, GL_FLOAT, GL_FALSE, 0, texture);
  glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
  check_error("glDrawArrays");
}

// Chroma planes have samples for odd last columns and rows too.
int shifted(int length, int shift) { return (length + (1 << shift) - 1) >> shift; }

}  // namespace

EGLHelper::~EGLHelper() {
  glDeleteTextures(3, planes_);
  glDeleteProgram(texture_program_);
  glDeleteProgram(frame_program_);
}

int EGLHelper::build_programs() {
  texture_program_ = build_program(kTextureShader);
  frame_program_ = build_program(kFrameShader);
  if (frame_program_ != 0) {
    glUseProgram(frame_program_);
    glUniform1i(glGetUniformLocation(frame_program_, "SamplerY"), 0);
    glUniform1i(glGetUniformLocation(frame_program_, "SamplerU"), 1);
    glUniform1i(glGetUniformLocation(frame_program_, "SamplerV"), 2);
  }
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  return texture_program_ != 0 ? 0 : -1;
}

void EGLHelper::draw_texture(const OutputWindow& window, const Texture& texture, const Rect_zorv& source,
                             const Rect_zorv& destination) {
  const float width = texture.width(), height = texture.height();
  const float left = source.left / width, right = source.right / width;
  const float top = source.top / height, bottom = source.bottom / height;
  glUseProgram(texture_program_);
  glBindTexture(GL_TEXTURE_2D, texture.name());
  draw_rectangle(window, destination, {{left, top}, {right, top}, {left, bottom}, {right, bottom}});
}

int EGLHelper::update_frame(const VideoPicture& picture) {
  const PixelFormat2 format = picture.format;
  const bool drawable = (format & 31) == 4 && format.planes() == 3 && format.bits() == 8;
  if (!drawable || frame_program_ == 0 || std::max(picture.width, picture.height) > Texture::largest_side()) return -1;

  const bool fits = format == format_ && picture.width == width_ && picture.height == height_;
  format_ = format;
  width_ = picture.width;
  height_ = picture.height;
  orientation_ = picture.orientation;
  full_range_ = picture.full_range;
  if (!fits) glDeleteTextures(3, planes_);
  for (int i = 0; i < 3; ++i) {
    const int width = shifted(picture.width, i ? format.chroma_shift_x() : 0);
    const int height = shifted(picture.height, i ? format.chroma_shift_y() : 0);
    glActiveTexture(GL_TEXTURE0 + i);
    if (fits) {
      glBindTexture(GL_TEXTURE_2D, planes_[i]);
    } else {
      planes_[i] = create_smooth_texture();
      glTexImage2D(GL_TEXTURE_2D, 0, GL_LUMINANCE, width, height, 0, GL_LUMINANCE, GL_UNSIGNED_BYTE, nullptr);
    }
    upload_plane(picture.planes[i], i ? format.chroma_linesize(picture.linesize) : picture.linesize, width, height);
  }
  glActiveTexture(GL_TEXTURE0);
  check_error("glTexSubImage2D");
  return 0;
}

// Version 2.0 takes only rows that follow each other.
void EGLHelper::upload_plane(const uint8_t* pixels, int linesize, int width, int height) {
  if (linesize != width) {
    rows_.resize(width * height);
    for (int y = 0; y < height; ++y) std::copy_n(pixels + y * linesize, width, &rows_[y * width]);
    pixels = rows_.data();
  }
  glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_LUMINANCE, GL_UNSIGNED_BYTE, pixels);
}

void EGLHelper::draw_frame(const OutputWindow& window, const Rect_zorv& destination) {
  Point corners[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
  for (Point& corner : corners) {
    if (orientation_ & BLIT_MIRROR) corner.x = 1 - corner.x;
    if (orientation_ & BLIT_FLIP) corner.y = 1 - corner.y;
    if (orientation_ & BLIT_TRANSPOSE) std::swap(corner.x, corner.y);
  }
  glUseProgram(frame_program_);
  const GLint levels = glGetUniformLocation(frame_program_, "levels");
  full_range_ ? glUniform3f(levels, 0, 1, 1) : glUniform3f(levels, 16 / 255.0f, 255 / 219.0f, 255 / 224.0f);
  for (int i = 2; i >= 0; --i) {
    glActiveTexture(GL_TEXTURE0 + i);
    glBindTexture(GL_TEXTURE_2D, planes_[i]);
  }
  draw_rectangle(window, destination, corners);
}
