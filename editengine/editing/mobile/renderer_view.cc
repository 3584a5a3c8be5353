#include "editing/mobile/renderer_view.h"

#include <algorithm>

#include "editing/mobile/almost_equal.h"
#include "editing/mobile/fail.h"
#include "editing/mobile/magic_rectangle.h"

namespace lumora_editing_mobile {
namespace {

// `half_visible` is half of what the available area shows of the unzoomed photo, as a fraction of the photo.
float ClampZoomCenter(float center, float zoom, float half_visible) {
  // At these two centres the zoomed photo touches one end of the area.
  const float start = (0.5f - half_visible) / (1 - zoom), end = (zoom - (half_visible + 0.5f)) / (zoom - 1);
  return std::clamp(center, std::min(start, end), std::max(start, end));
}

// Puts the middle of the rectangle into the middle of the view.
void ZoomCenterForRect(const CropRect& rect, PipelineParams* params) {
  const float x = (rect.left + rect.right) * 0.5f, y = (rect.top + rect.bottom) * 0.5f;
  if (AlmostEqual(params->zoomScale, 1)) {
    params->zoomScale = 1;
    params->zoomCenterX = x;
    params->zoomCenterY = y;
  } else {
    params->zoomCenterX = x - (0.5f - x) / (params->zoomScale - 1);
    params->zoomCenterY = y - (0.5f - y) / (params->zoomScale - 1);
  }
}

}  // namespace

float MarginValue(const RendererState& state, float margin) {
  return state.settings.marginOverride < 0 ? margin : state.settings.marginOverride;
}

Point2f AvailableSize(const RendererState& state, const PipelineParams& params) {
  return {state.surfaceWidth - (MarginValue(state, params.marginLeft) + MarginValue(state, params.marginRight)),
          state.surfaceHeight - (MarginValue(state, params.marginTop) + MarginValue(state, params.marginBottom))};
}

float ScreenAspectRatio(const RendererState& state, const PipelineParams& params) {
  const Point2f available = AvailableSize(state, params);
  return available.x / std::max(available.y, 1.0f);
}

Point2f SizeInPhoto(const RendererState& state, const PipelineParams& params, const CropRect& part) {
  float width = state.imageWidth, height = state.imageHeight;
  if (IsSideways(params.rotateAngle)) std::swap(width, height);
  return {width * (part.right - part.left), height * (part.bottom - part.top)};
}

bool GetImageScreenRect(const RendererState& state, const PipelineParams& params, ScreenRect* rect) {
  *rect = {};
  if (state.imageWidth == 0 || state.imageHeight == 0) {
    return Fail("GPURenderer: Cannot get image screen rect for null texture.");
  }
  const Point2f part = SizeInPhoto(state, params, params.applyCrop ? params.Crop() : CropRect());
  const Point2f available = AvailableSize(state, params);
  const Point2f size = ScreenAspectRatio(state, params) >= part.x / part.y
                           ? Point2f{part.x * (available.y / part.y), available.y}
                           : Point2f{available.x, part.y * (available.x / part.x)};

  const float zoom = params.zoomScale;
  // The zoom centre stays where it is, or without zoom stands in the middle.
  const auto start = [zoom](float surface, float length, float center) {
    const float unzoomed = (surface - length) * 0.5f;
    return zoom == 1 ? unzoomed - (length * center - length * 0.5f) : unzoomed + (1 - zoom) * (length * center);
  };
  const float left = MarginValue(state, params.marginLeft), right = MarginValue(state, params.marginRight);
  const float top = MarginValue(state, params.marginTop), bottom = MarginValue(state, params.marginBottom);
  *rect = {start(state.surfaceWidth, size.x, params.zoomCenterX) + (left - right) * 0.5f,
           start(state.surfaceHeight, size.y, params.zoomCenterY) + (top - bottom) * 0.5f, size.x * zoom,
           size.y * zoom};
  return true;
}

bool IsCropWidthConstrained(const RendererState& state, const PipelineParams& params, const CropRect& rect) {
  const Point2f size = SizeInPhoto(state, params, rect);
  return ScreenAspectRatio(state, params) <= size.x / size.y;
}

bool ZoomCenterForMove(const RendererState& state, const PipelineParams& params, Point2f* center) {
  ScreenRect rect;
  if (!GetImageScreenRect(state, params, &rect)) {
    return Fail("GPURenderer: GetImageScreenRect failed in ZoomCenterForMove");
  }
  *center = {params.zoomCenterX, params.zoomCenterY};
  if (params.zoomScale == 1) return true;
  const float ratio = rect.width / rect.height / ScreenAspectRatio(state, params);
  center->x = ClampZoomCenter(center->x, params.zoomScale, ratio < 1 ? 0.5f / ratio : 0.5f);
  center->y = ClampZoomCenter(center->y, params.zoomScale, ratio > 1 ? 0.5f * ratio : 0.5f);
  return true;
}

bool ZoomToFitRect(const RendererState& state, const CropRect& rect, PipelineParams* params) {
  ScreenRect shown;
  if (!GetImageScreenRect(state, *params, &shown)) {
    return Fail("GPURenderer: GetImageScreenRect failed in ZoomToFitRect");
  }
  if (AlmostEqual(shown.width, 0) || AlmostEqual(shown.height, 0)) {
    return Fail("GPURenderer: Cannot ZoomToFitRect on zero-sized screen.");
  }
  const Point2f available = AvailableSize(state, *params);
  const float zoom = params->zoomScale;
  params->zoomScale = IsCropWidthConstrained(state, *params, rect)
                          ? available.x / (shown.width / zoom * (rect.right - rect.left))
                          : available.y / (shown.height / zoom * (rect.bottom - rect.top));
  ZoomCenterForRect(rect, params);
  return true;
}

}  // namespace lumora_editing_mobile
