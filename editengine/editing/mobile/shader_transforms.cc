#include "editing/mobile/shader_transforms.h"

#include <math.h>

#include <algorithm>

#include "base/saturating_int.h"
#include "editing/filters/vignette_v2_filter.h"
#include "editing/mobile/almost_equal.h"
#include "editing/mobile/magic_rectangle.h"

namespace lumora_editing_mobile {
namespace {

constexpr Matrix2 kIdentity = {1, 0, 0, 1};

Matrix2 Rotation(float angle) {
  const float c = std::cos(angle), s = std::sin(angle);
  return {c, s, -s, c};
}

void SetTextureCoordinates(const CropRect& part, VertexQuad* vertices) {
  for (int i = 0; i < 4; ++i) {
    (*vertices)[i].s = i < 2 ? part.left : part.right;
    (*vertices)[i].t = i % 2 == 0 ? part.bottom : part.top;
  }
}

// How large the photo must be drawn to fill the available area one way.
float VertexScale(const RendererState& state, const PipelineParams& params, float aspect_ratio, bool is_sideways) {
  const Point2f available = AvailableSize(state, params);
  if (ScreenAspectRatio(state, params) > aspect_ratio) {
    const float base = params.applyCrop ? aspect_ratio : is_sideways ? 1 : state.ImageAspect();
    return base / state.SurfaceAspect() * available.y / state.surfaceHeight;
  }
  const float base = params.applyCrop ? 1 : is_sideways ? state.ImageAspect() : 1;
  return base * available.x / state.surfaceWidth;
}

// The vignette belongs to the crop, whatever is displayed. The shader needs it in coordinates of the photo.
void ComputeVignette(const RendererState& state, const PipelineParams& params, bool is_sideways, float straighten_zoom,
                     PhotoTransforms* result) {
  const auto [left, top, right, bottom] = params.Crop();
  // All lengths are in widths of the photo.
  const float aspect = state.ImageAspect();
  const Point2f frame = is_sideways ? Point2f{1 / aspect, 1} : Point2f{1, 1 / aspect};

  const float x = (1 - params.vignetteCenterX) * left + params.vignetteCenterX * right;
  const float y = (1 - params.vignetteCenterY) * top + params.vignetteCenterY * bottom;
  const Point2f center = RotatePoint({(x - 0.5f) * frame.x / straighten_zoom, (y - 0.5f) * frame.y / straighten_zoom},
                                     -(params.rotateAngle + params.straightenAngle), {});
  result->vignette_center = {center.x + 0.5f, center.y * aspect + 0.5f};

  const float diameter = VignetteDiameter(params.vignetteStrength);
  result->vignette_blend = VignetteFalloff(diameter);
  const float half_diagonal = std::hypot((right - left) * frame.x, (bottom - top) * frame.y) * 0.5f;
  result->vignette_scale = half_diagonal * diameter * 0.5f / straighten_zoom;
}

// Whether to show that the crop has a special aspect ratio: one that it must keep or, where a banner says it, that it
// happens to be square.
bool ShowsAspectRatio(const RendererState& state, const PipelineParams& params) {
  const bool is_forced = !AlmostEqual(state.forcedAspectRatio, 0);
  if (state.settings.hasFixedAspectRatioColor) return is_forced;
  const Point2f frame = SizeInPhoto(state, params, {});
  const auto [left, top, right, bottom] = params.Crop();
  return !is_forced && AlmostEqual(right - left, (bottom - top) * frame.y / frame.x);
}

}  // namespace

PhotoTransforms ComputePhotoTransforms(const RendererState& state, const PipelineParams& params) {
  const bool is_sideways = IsSideways(params.rotateAngle);
  const float zoom = StraightenZoomFactor(state.imageWidth, state.imageHeight, params.straightenAngle);
  const CropRect part = params.applyCrop ? params.Crop() : CropRect();
  const Point2f size = SizeInPhoto(state, params, part);
  const float aspect_ratio = size.x / size.y;

  PhotoTransforms result;
  SetTextureCoordinates(part, &result.vertices);
  result.vertex_scale = VertexScale(state, params, aspect_ratio, is_sideways);
  if (params.applyCrop) {
    // An upright rectangle that shows a turned part of the photo.
    result.vertex_transform = kIdentity;
    result.texture_prerotation = Rotation(-params.rotateAngle);
    result.texture_transform = Rotation(-params.straightenAngle);
    for (float& value : result.texture_transform) value /= zoom;
    result.vertex_aspect_ratio = {1, aspect_ratio};
  } else {
    // The whole photo, turned.
    result.crop_zoom_scale = zoom;
    result.vertex_transform = Rotation(-(params.rotateAngle + params.straightenAngle));
    result.texture_prerotation = result.texture_transform = kIdentity;
    result.vertex_aspect_ratio = {1, state.ImageAspect()};
    if (is_sideways) std::swap(result.vertex_aspect_ratio.x, result.vertex_aspect_ratio.y);
  }
  ComputeVignette(state, params, is_sideways, zoom, &result);
  return result;
}

CropFrameTransforms ComputeCropFrameTransforms(const RendererState& state, const PipelineParams& params,
                                               const ScreenRect& image_rect) {
  const float scale = state.settings.pixelScale;
  const float width = std::floor(state.surfaceWidth * scale), height = std::floor(state.surfaceHeight * scale);
  const float left = image_rect.x + image_rect.width * params.cropLeft;
  const float right = image_rect.x + image_rect.width * params.cropRight;
  const float top = image_rect.y + image_rect.height * params.cropTop;
  const float bottom = image_rect.y + image_rect.height * params.cropBottom;

  CropFrameTransforms result;
  SetTextureCoordinates({0, height, width, 0}, &result.vertices);
  result.screen_rotation = Rotation(params.cropAngle);
  result.left_top_corner = {std::round(left * scale), std::round(height - top * scale)};
  result.right_bottom_corner = {std::round(right * scale), std::round(height - bottom * scale)};
  result.fixed_aspect_ratio = ShowsAspectRatio(state, params);
  result.banner_opacity = result.fixed_aspect_ratio ? params.bannerOpacity : 0;

  // The banner is as wide as the crop with its border at most.
  const int max_width = std::max(SaturatingInt(right - left + state.settings.borderWidth * scale), 0);
  result.banner_size = {static_cast<float>(state.bannerWidth), static_cast<float>(state.bannerHeight)};
  if (state.bannerWidth > max_width) {
    result.banner_size = {static_cast<float>(max_width),
                          static_cast<float>(int64_t{state.bannerHeight} * max_width / state.bannerWidth)};
  }
  return result;
}

VertexQuad ComputeEasterEggVertices(const RendererState& state, const PipelineParams& params) {
  const float size = static_cast<float>(state.settings.easterEggSize) / static_cast<float>(state.surfaceWidth);
  VertexQuad vertices = kWholeSurface;
  for (Vertex& vertex : vertices) {
    const Point2f turned = RotatePoint({vertex.x * size / 2, vertex.y * size}, params.easterEggAngle, {});
    vertex.x = turned.x + (2 * params.easterEggX - 1);
    vertex.y = turned.y * state.SurfaceAspect() + (1 - 2 * params.easterEggY);
  }
  return vertices;
}

}  // namespace lumora_editing_mobile
