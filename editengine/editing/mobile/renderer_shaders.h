#pragma once

#include <string>

namespace lumora_editing_mobile {

// A program in the shading language of OpenGL ES 2.0.
struct ShaderSources {
  std::string vertex;
  std::string fragment;
};

// The photo with its edits.
ShaderSources PhotoShaders();

// What lies over the photo while it is being cropped.
ShaderSources CropFrameShaders(bool has_fixed_aspect_ratio_color);

ShaderSources EasterEggShaders();

}  // namespace lumora_editing_mobile
