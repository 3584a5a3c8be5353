#include "editing/mobile/gl_program.h"

#include <stddef.h>

#include <algorithm>

#include "base/log_message.h"
#include "editing/mobile/fail.h"

namespace lumora_editing_mobile {
namespace {

void RemoveMarkedText(std::string* source) {
  constexpr std::string_view kStart = "// COMPATIBILITY MODE REMOVE START", kEnd = "// COMPATIBILITY MODE REMOVE END";
  for (size_t start = 0; (start = source->find(kStart, start)) != std::string::npos;) {
    const size_t end = source->find(kEnd, start);
    if (end == std::string::npos) return;
    source->erase(start, end + kEnd.size() - start);
  }
}

// Works for shaders and for programs.
template <class GetParameter, class GetInfoLog>
void LogInfo(GLuint object, GetParameter get_parameter, GetInfoLog get_info_log) {
  GLint length = 0;
  get_parameter(object, GL_INFO_LOG_LENGTH, &length);
  std::string text(std::max(length, 0), '\0');
  get_info_log(object, length, nullptr, text.data());
  text.resize(std::max(length - 2, 0));  // without the line break and the null character
  LOG(ERROR) << text;
}

bool CompileShader(GLenum type, const std::string& source, GLuint* shader) {
  *shader = glCreateShader(type);
  if (*shader == 0) return Fail("GPURenderer: glCreateShader failed");
  const char* const text = source.c_str();
  glShaderSource(*shader, 1, &text, nullptr);
  glCompileShader(*shader);
  GLint is_compiled = GL_FALSE;
  glGetShaderiv(*shader, GL_COMPILE_STATUS, &is_compiled);
  if (is_compiled) return true;
  LogInfo(*shader, glGetShaderiv, glGetShaderInfoLog);
  return Fail("GPURenderer: GLSL Compilation Failed.");
}

bool LinkProgram(GLuint vertex_shader, GLuint fragment_shader, GLuint* program) {
  *program = glCreateProgram();
  if (*program == 0) return Fail("GPURenderer: glCreateProgram failed");
  glAttachShader(*program, vertex_shader);
  glAttachShader(*program, fragment_shader);
  glLinkProgram(*program);
  GLint is_linked = GL_FALSE;
  glGetProgramiv(*program, GL_LINK_STATUS, &is_linked);
  if (is_linked) return true;
  LogInfo(*program, glGetProgramiv, glGetProgramInfoLog);
  return Fail("GPURenderer: GLSL program linking Failed.");
}

}  // namespace

bool GlProgram::BuildProgram(const std::string& vertex_source, const std::string& fragment_source,
                             bool compatibility_mode) {
  program_ = 0;
  locations_.clear();
  std::string sources[] = {vertex_source, fragment_source};
  if (compatibility_mode) {
    for (std::string& source : sources) RemoveMarkedText(&source);
  }
  GLuint vertex_shader, fragment_shader, program;
  if (!CompileShader(GL_VERTEX_SHADER, sources[0], &vertex_shader)) {
    return Fail("GPURenderer: Failed to compile vertex shader");
  }
  if (!CompileShader(GL_FRAGMENT_SHADER, sources[1], &fragment_shader)) {
    return Fail("GPURenderer: Failed to compile fragment shader");
  }
  if (!LinkProgram(vertex_shader, fragment_shader, &program)) return Fail("GPURenderer: Failed to link program");
  program_ = program;

  const auto find_all = [this](GLenum count_name, auto get_active, auto get_location) {
    GLint count = 0;
    glGetProgramiv(program_, count_name, &count);
    for (int i = 0; i < count; ++i) {
      char name[64];
      GLint size;
      GLenum type;
      get_active(program_, i, sizeof(name), nullptr, &size, &type, name);
      locations_[name] = get_location(program_, name);
    }
  };
  find_all(GL_ACTIVE_ATTRIBUTES, glGetActiveAttrib, glGetAttribLocation);
  find_all(GL_ACTIVE_UNIFORMS, glGetActiveUniform, glGetUniformLocation);
  return true;
}

GLint GlProgram::Location(std::string_view name) const {
  const auto found = locations_.find(name);
  return found == locations_.end() ? -1 : found->second;
}

void GlProgram::SetTexture(std::string_view uniform, int unit, GLuint texture) const {
  glActiveTexture(GL_TEXTURE0 + unit);
  glBindTexture(GL_TEXTURE_2D, texture);
  Set(uniform, unit);
}

void GlProgram::Draw(std::string_view coordinates, GLuint vertex_buffer) const {
  glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
  const std::pair<std::string_view, size_t> attributes[] = {{"a_Position", offsetof(Vertex, x)},
                                                            {coordinates, offsetof(Vertex, s)}};
  for (const auto& [name, offset] : attributes) {
    const GLint location = Location(name);
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<const void*>(offset));
  }
  glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

}  // namespace lumora_editing_mobile
