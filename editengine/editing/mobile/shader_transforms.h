#pragma once

#include <array>

#include "editing/mobile/renderer_view.h"

// What the shaders are told about places and sizes. Plain functions.
namespace lumora_editing_mobile {

// The corners of what a program draws, as a triangle strip: left bottom, left top, right bottom, right top. Positions
// are those of GL, from -1 to 1 and upwards; what `s` and `t` say depends on the program.
struct Vertex {
  float x, y, s, t;
};
using VertexQuad = std::array<Vertex, 4>;
constexpr VertexQuad kWholeSurface = {{{-1, -1, 0, 1}, {-1, 1, 0, 0}, {1, -1, 1, 1}, {1, 1, 1, 0}}};

// Column after column.
using Matrix2 = std::array<float, 4>;

// Each field is the uniform of the same name; renderer_shaders.cc says what it does.
struct PhotoTransforms {
  VertexQuad vertices = kWholeSurface;  // with coordinates of the photo
  float vertex_scale = 1;
  float crop_zoom_scale = 1;
  Matrix2 vertex_transform = {};
  Matrix2 texture_transform = {};
  Matrix2 texture_prerotation = {};
  Point2f vertex_aspect_ratio;
  Point2f vignette_center;
  float vignette_blend = 1;
  float vignette_scale = 1;
};

struct CropFrameTransforms {
  VertexQuad vertices = kWholeSurface;  // with pixels of the surface, upwards, as all lengths here
  Matrix2 screen_rotation = {};
  Point2f left_top_corner;
  Point2f right_bottom_corner;
  Point2f banner_size;
  float banner_opacity = 0;
  bool fixed_aspect_ratio = false;
};

PhotoTransforms ComputePhotoTransforms(const RendererState& state, const PipelineParams& params);

// `image_rect` is that of GetImageScreenRect.
CropFrameTransforms ComputeCropFrameTransforms(const RendererState& state, const PipelineParams& params,
                                               const ScreenRect& image_rect);

VertexQuad ComputeEasterEggVertices(const RendererState& state, const PipelineParams& params);

}  // namespace lumora_editing_mobile
