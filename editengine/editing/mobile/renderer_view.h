#pragma once

#include <stdint.h>

#include <string>

#include "editing/mobile/pipeline_params.h"
#include "util/geometry.h"

// Where the preview shows the photo, and how far it can be zoomed and moved there. What is displayed is the crop when
// `applyCrop` is set, else the whole photo, turned by quarters either way; zoom centres and the rectangles below are in
// fractions of that. Plain functions that read their arguments only.
namespace lumora_editing_mobile {

// How the application wants the preview to look. Lengths are in pixels.
struct RendererSettings {
  int32_t marginOverride = 0;                   // all margins; when it is negative, those of PipelineParams count
  uint8_t backgroundColor[4] = {0, 0, 0, 255};  // red, green, blue, alpha
  int32_t borderWidth = 2;                      // of the crop
  int32_t cornerSize = 10;                      // how long the marks at its corners are
  int32_t cornerWidth = 2;                      // and how thick
  int32_t ruleOfThirdsWidth = 1;
  uint8_t fixedAspectRatioColor[3] = {};  // of the border while the crop must keep an aspect ratio
  bool hasFixedAspectRatioColor = false;  // without it, a banner marks square crops instead
  float pixelScale = 1;                   // enlarges what the crop frame is drawn with
  int32_t easterEggSize = 0;
  bool compatibilityMode = false;  // for Android before SDK level 16
};

// What the renderer knows, apart from the edit.
struct RendererState {
  RendererSettings settings;
  int surfaceWidth = 1;
  int surfaceHeight = 1;
  int imageWidth = 0;  // of the photo; 0 without one
  int imageHeight = 0;
  int bannerWidth = 0;
  int bannerHeight = 0;
  float forcedAspectRatio = 0;       // that the crop must keep; 0 for none
  bool processorInitialized = true;  // the session can already answer

  float SurfaceAspect() const { return static_cast<float>(surfaceWidth) / static_cast<float>(surfaceHeight); }
  // 1 without a photo.
  float ImageAspect() const {
    return imageHeight == 0 ? 1 : static_cast<float>(imageWidth) / static_cast<float>(imageHeight);
  }
};

// In pixels of the surface, from its top left corner.
struct ScreenRect {
  float x = 0;
  float y = 0;
  float width = 0;
  float height = 0;
};

// One of the margins of PipelineParams, or what overrides it.
float MarginValue(const RendererState& state, float margin);

// What the margins leave of the surface.
Point2f AvailableSize(const RendererState& state, const PipelineParams& params);
float ScreenAspectRatio(const RendererState& state, const PipelineParams& params);

// The pixels of the photo, after its quarter turns, in a part of it.
Point2f SizeInPhoto(const RendererState& state, const PipelineParams& params, const CropRect& part);

// Where the displayed part is drawn. Before there is a photo this fails, with a line in the log, and so do the
// functions that need it.
bool GetImageScreenRect(const RendererState& state, const PipelineParams& params, ScreenRect* rect);

// Whether the width, not the height, limits how large a part of the whole photo can be shown.
bool IsCropWidthConstrained(const RendererState& state, const PipelineParams& params, const CropRect& rect);

// The zoom centre, moved so that the zoomed photo covers the available area, or lies inside it where it is smaller.
bool ZoomCenterForMove(const RendererState& state, const PipelineParams& params, Point2f* center);

// Changes the zoom so that a part of the photo fills the available area. Not for an applied crop.
bool ZoomToFitRect(const RendererState& state, const CropRect& rect, PipelineParams* params);

}  // namespace lumora_editing_mobile
