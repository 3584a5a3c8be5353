#pragma once

#include "editing/mobile/magic_rectangle.h"

namespace lumora_editing_mobile {

// What becomes of the crop when the user drags, pinches or straightens. Each gesture proposes a crop; the result stays
// inside the straightened photo and covers at least 32 x 32 of its pixels. Where that can't be had, the crop stays as
// it was. Arguments are those of magic_rectangle.h; `image_scale` is how far the photo itself is zoomed in at the
// moment. Pure functions, for any thread.

constexpr float kMinCropPixels = 32;

// The corners that a finger drags, as bits: one corner, the two of an edge, or all four to move the whole crop.
enum DraggedCorners {
  kTopLeft = 1,
  kTopRight = 2,
  kBottomRight = 4,
  kBottomLeft = 8,
  kTopEdge = kTopLeft | kTopRight,
  kRightEdge = kTopRight | kBottomRight,
  kBottomEdge = kBottomRight | kBottomLeft,
  kLeftEdge = kBottomLeft | kTopLeft,
  kWholeCrop = 15,
};

// When an edge is dragged the crop keeps the forced aspect ratio (0 when there is none), or becomes square when it
// nearly is and `snap_to_square` is set.
CropRect MagicMove(float rotate_angle, float straighten_angle, int width, int height, float zoom_scale,
                   float image_scale, int dragged_corners, float forced_aspect, bool snap_to_square,
                   const CropRect& current, const CropRect& proposed);

CropRect MagicPinch(float rotate_angle, float straighten_angle, int width, int height, float image_scale,
                    const CropRect& current, const CropRect& proposed);

// The crop follows the photo to its new straightening angle. `ratio` is the aspect ratio that the crop must keep, or 0.
CropRect MagicStraighten(float rotate_angle, float old_angle, float new_angle, int width, int height, float ratio,
                         const CropRect& crop);

}  // namespace lumora_editing_mobile
