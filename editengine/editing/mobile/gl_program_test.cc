#include "editing/mobile/gl_program.h"

#include <gtest/gtest.h>

#include "editing/mobile/renderer_shaders.h"
#include "platform/log_lines.h"
#include "platform/testing/gl/gl_context.h"

namespace lumora_editing_mobile {
namespace {

TEST(GlProgramTest, CompatibilityModeTakesMarkedTextOut) {
  const platform::GlContext context(2, 8, 8);
  const std::string vertex = "attribute vec4 a_Position; void main() { gl_Position = a_Position; }";
  const std::string marked = "// COMPATIBILITY MODE REMOVE START\n no shader \n// COMPATIBILITY MODE REMOVE END\n";
  const std::string fragment = marked + "void main() {\n" + marked + "gl_FragColor = vec4(1.0); }";
  GlProgram program;
  EXPECT_TRUE(program.BuildProgram(vertex, fragment, /*compatibility_mode=*/true));
  EXPECT_TRUE(program);

  platform::TakeLogLines();
  EXPECT_FALSE(program.BuildProgram(vertex, fragment, /*compatibility_mode=*/false));
  EXPECT_FALSE(program);
  const auto lines = platform::TakeLogLines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_NE(lines[0].text.find("error"), std::string::npos) << lines[0].text;  // from the driver
  EXPECT_NE(lines[1].text.find("GPURenderer: GLSL Compilation Failed."), std::string::npos);
  EXPECT_NE(lines[2].text.find("GPURenderer: Failed to compile fragment shader"), std::string::npos);

  for (const ShaderSources& sources :
       {PhotoShaders(), CropFrameShaders(true), CropFrameShaders(false), EasterEggShaders()}) {
    EXPECT_TRUE(program.BuildProgram(sources.vertex, sources.fragment, /*compatibility_mode=*/true));
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
