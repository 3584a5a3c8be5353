#pragma once

#include <GLES2/gl2.h>

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "editing/mobile/shader_transforms.h"

namespace lumora_editing_mobile {

// A program of a vertex and a fragment shader. Their inputs are set by name; one that the shaders don't use is ignored.
// Needs the GL context that was current when it was built, and never deletes anything: contexts take all with them.
class GlProgram {
 public:
  // Replaces the program. Without success, which is logged, there is none. In compatibility mode, what stands between
  // "// COMPATIBILITY MODE REMOVE START" and "// COMPATIBILITY MODE REMOVE END" is taken out of the sources.
  bool BuildProgram(const std::string& vertex_source, const std::string& fragment_source, bool compatibility_mode);

  explicit operator bool() const { return program_ != 0; }

  // The program must be in use for all that follows.
  void Use() const { glUseProgram(program_); }

  void Set(std::string_view uniform, float value) const { glUniform1f(Location(uniform), value); }
  void Set(std::string_view uniform, int value) const { glUniform1i(Location(uniform), value); }
  void Set(std::string_view uniform, Point2f value) const { glUniform2f(Location(uniform), value.x, value.y); }
  void Set(std::string_view uniform, float x, float y, float z, float w) const {
    glUniform4f(Location(uniform), x, y, z, w);
  }
  void Set(std::string_view uniform, const Matrix2& value) const {
    glUniformMatrix2fv(Location(uniform), 1, GL_FALSE, value.data());
  }
  // Binds the texture to a unit, counted from 0.
  void SetTexture(std::string_view uniform, int unit, GLuint texture) const;

  // Draws the VertexQuad in this buffer. The attributes are "a_Position" and the one named here.
  void Draw(std::string_view coordinates, GLuint vertex_buffer) const;

 private:
  GLint Location(std::string_view name) const;

  GLuint program_ = 0;
  std::map<std::string, GLint, std::less<>> locations_;
};

}  // namespace lumora_editing_mobile
