#include "editing/mobile/crop_gestures.h"

#include <algorithm>
#include <cmath>

#include "base/log_message.h"
#include "editing/mobile/almost_equal.h"

namespace lumora_editing_mobile {
namespace {

float Width(const CropRect& rect) { return rect.right - rect.left; }
float Height(const CropRect& rect) { return rect.bottom - rect.top; }

CropRect Bounds(const Quad& q) {
  return {std::min({q[0].x, q[1].x, q[2].x, q[3].x}), std::min({q[0].y, q[1].y, q[2].y, q[3].y}),
          std::max({q[0].x, q[1].x, q[2].x, q[3].x}), std::max({q[0].y, q[1].y, q[2].y, q[3].y})};
}

// The photo in its frame, in units of the frame's width.
class Frame {
 public:
  Frame(float rotate_angle, float straighten_angle, int width, int height)
      : height_(FrameHeight(rotate_angle, width, height)),
        angle_(straighten_angle),
        zoom_(StraightenZoomFactor(width, height, straighten_angle)),
        min_size_(kMinCropPixels * zoom_ / (IsSideways(rotate_angle) ? height : width)) {}

  Point2f center() const { return {0.5f, height_ * 0.5f}; }
  float min_size() const { return min_size_; }

  CropRect FromCrop(const CropRect& crop) const {
    return {crop.left, crop.top * height_, crop.right, crop.bottom * height_};
  }
  CropRect ToCrop(const Quad& corners) const {
    return {corners[0].x, corners[0].y / height_, corners[2].x, corners[2].y / height_};
  }

  CropRect Centered(float width, float height) const {
    const Point2f c = center();
    return {c.x - width * 0.5f, c.y - height * 0.5f, c.x + width * 0.5f, c.y + height * 0.5f};
  }

  // The photo as it would lie without straightening, and its outline as it does lie.
  CropRect Photo(float scale) const { return Centered(zoom_ * scale, zoom_ * scale * height_); }
  Quad Outline(float scale) const { return RotateQuad(RectCorners(Photo(scale)), angle_, center()); }

  // Moves a rectangle that reaches beyond the photo back into it.
  Quad ShiftInside(float scale, const Quad& corners) const {
    const CropRect photo = Photo(scale);
    Quad moved = RotateQuad(corners, -angle_, center());
    const CropRect bounds = Bounds(moved);
    const float x = Correction(photo.left - bounds.left, bounds.right - photo.right);
    const float y = Correction(photo.top - bounds.top, bounds.bottom - photo.bottom);
    for (Point2f& corner : moved) corner = {corner.x + x, corner.y + y};
    return RotateQuad(moved, angle_, center());
  }

 private:
  // From how far a rectangle reaches beyond the smaller and beyond the larger side.
  static float Correction(float below, float above) {
    if (below <= 0 && above <= 0) return 0;
    return below >= above ? below : -above;
  }

  const float height_;
  const float angle_;
  const float zoom_;
  const float min_size_;
};

// Moves four points from a place inside an outline toward their targets, all by the same part of their way, until the
// first one meets an edge. When one still is outside then, all go to the fallback. Returns whether they reached their
// targets.
bool ConstrainToPolygon(const Quad& outline, const Quad& from, const Quad& fallback, Quad* to) {
  float way = 1;
  for (int i = 0; i < 4; ++i) way = std::min(way, WayInside(outline, from[i], (*to)[i]));
  for (int i = 0; i < 4; ++i) {
    Point2f& point = (*to)[i];
    point = {from[i].x * (1 - way) + point.x * way, from[i].y * (1 - way) + point.y * way};
    for (int edge = 0; edge < 4; ++edge) {
      if (Depth(outline, edge, point) > -kParameterTolerance) continue;
      *to = fallback;
      return false;
    }
  }
  return way == 1;
}

// Whether both lie within the tolerance, a fraction, round their mean.
bool NearlyEqual(float a, float b, float tolerance) { return std::fabs(a - b) < (a + b) * tolerance; }

// Another size for a rectangle of which one corner (an index as in RectCorners) stays where it is.
CropRect ResizeFromCorner(CropRect rect, int corner, float width, float height) {
  if (corner == 0 || corner == 3) {
    rect.right = rect.left + width;
  } else {
    rect.left = rect.right - width;
  }
  if (corner == 0 || corner == 1) {
    rect.bottom = rect.top + height;
  } else {
    rect.top = rect.bottom - height;
  }
  return rect;
}

// Cuts a rectangle down to an aspect ratio, but not below the minimum size.
CropRect FixDraggedAspect(const CropRect& rect, int corner, float aspect, float min_size) {
  float width = Width(rect), height = Height(rect);
  if (width / height > aspect) {
    width = height * aspect;
    if (width < min_size) width = min_size, height = min_size / aspect;
  } else {
    height = width / aspect;
    if (height < min_size) width = min_size * aspect, height = min_size;
  }
  return ResizeFromCorner(rect, corner, width, height);
}

// The smallest rectangle of an aspect ratio with both sides at least `size` long.
Point2f SmallestSize(float size, float aspect) {
  return aspect > 1 ? Point2f{size * aspect, size} : Point2f{size, size / aspect};
}

// The corner that stays put while others are dragged: the one opposite a dragged corner, and for an edge the one
// opposite its first corner clockwise.
int StayingCorner(int dragged_corners) {
  for (int corner = 0; corner < 4; ++corner) {
    const int before = (corner + 3) % 4;
    if ((dragged_corners >> corner & 1) && !(dragged_corners >> before & 1)) return (corner + 2) % 4;
  }
  return 0;
}

bool IsEdge(int dragged_corners) {
  return dragged_corners == kTopEdge || dragged_corners == kRightEdge || dragged_corners == kBottomEdge ||
         dragged_corners == kLeftEdge;
}

}  // namespace

CropRect MagicMove(float rotate_angle, float straighten_angle, int width, int height, float zoom_scale,
                   float image_scale, int dragged_corners, float forced_aspect, bool snap_to_square,
                   const CropRect& current, const CropRect& proposed) {
  const Frame frame(rotate_angle, straighten_angle, width, height);
  const float min_size = frame.min_size();
  CropRect target = frame.FromCrop(proposed);
  if (dragged_corners == kWholeCrop) return frame.ToCrop(frame.ShiftInside(image_scale, RectCorners(target)));

  const Quad outline = frame.Outline(image_scale);
  const int corner = StayingCorner(dragged_corners);
  const bool is_edge = IsEdge(dragged_corners);
  CropRect start = frame.FromCrop(current);
  const Quad fallback = RectCorners(start);

  if (is_edge) {
    const CropRect photo = frame.Photo(image_scale), bounds = Bounds(outline);
    const float left = std::min(photo.left, bounds.left), right = std::max(photo.right, bounds.right);
    const float top = std::min(photo.top, bounds.top), bottom = std::max(photo.bottom, bounds.bottom);
    target = {std::clamp(target.left, left, right), std::clamp(target.top, top, bottom),
              std::clamp(target.right, left, right), std::clamp(target.bottom, top, bottom)};
  }
  target = ResizeFromCorner(target, corner, std::max(Width(target), min_size), std::max(Height(target), min_size));

  if (is_edge) {
    if (!AlmostEqual(forced_aspect, 0)) {
      if (IsSideways(rotate_angle)) forced_aspect = 1 / forced_aspect;
      start = FixDraggedAspect(start, corner, forced_aspect, min_size);
      target = FixDraggedAspect(target, corner, forced_aspect, min_size);
    } else {
      // A crop that is square already stays so a little longer (hysteresis).
      const float tolerance = (AlmostEqual(Width(start), Height(start)) ? 0.07f : 0.04f) / zoom_scale;
      if (snap_to_square && NearlyEqual(Width(target), Height(target), tolerance)) {
        target = FixDraggedAspect(target, corner, 1, min_size);
      }
      const Point2f smallest = SmallestSize(min_size, Width(target) / Height(target));
      start = ResizeFromCorner(target, corner, smallest.x, smallest.y);
    }
  }
  Quad corners = RectCorners(target);
  ConstrainToPolygon(outline, RectCorners(start), fallback, &corners);
  return frame.ToCrop(corners);
}

CropRect MagicPinch(float rotate_angle, float straighten_angle, int width, int height, float image_scale,
                    const CropRect& current, const CropRect& proposed) {
  const Frame frame(rotate_angle, straighten_angle, width, height);
  CropRect target = frame.FromCrop(proposed);
  if (std::min(Width(target), Height(target)) < frame.min_size()) {
    const Point2f smallest = SmallestSize(frame.min_size(), Width(target) / Height(target));
    const float x = (smallest.x - Width(target)) * 0.5f, y = (smallest.y - Height(target)) * 0.5f;
    target = {target.left - x, target.top - y, target.right + x, target.bottom + y};
  }
  const Quad start = RectCorners(frame.FromCrop(current));
  Quad corners = frame.ShiftInside(image_scale, RectCorners(target));
  ConstrainToPolygon(frame.Outline(image_scale), start, start, &corners);
  return frame.ToCrop(corners);
}

CropRect MagicStraighten(float rotate_angle, float old_angle, float new_angle, int width, int height, float ratio,
                         const CropRect& crop) {
  // The smallest crop must fit in whatever the angle.
  if (std::min(width, height) < kMinCropPixels * std::sqrt(2.0f)) {
    LOG(ERROR) << "Image is too small.";
    return crop;
  }
  const Frame frame(rotate_angle, new_angle, width, height);
  const float min_size = frame.min_size();

  const CropRect followed = frame.FromCrop(FollowCrop(rotate_angle, old_angle, new_angle, width, height, crop));
  const Point2f place{(followed.left + followed.right) * 0.5f, (followed.top + followed.bottom) * 0.5f};
  // The crop keeps its size, unlike one that follows the photo.
  const CropRect before = frame.FromCrop(crop);
  Point2f size{Width(before), Height(before)};
  if (std::min(size.x, size.y) < min_size) size = SmallestSize(min_size, size.x / size.y);

  // From the smallest crop in the middle of the photo, which always fits, to the wanted size and then to its place.
  const Quad outline = frame.Outline(1);
  const Quad square = RectCorners(frame.Centered(min_size, min_size));
  const Point2f smallest_size = AlmostEqual(ratio, 0) ? Point2f{min_size, min_size} : SmallestSize(min_size, ratio);
  Quad smallest = RectCorners(frame.Centered(smallest_size.x, smallest_size.y));
  if (!ConstrainToPolygon(outline, square, square, &smallest)) {
    LOG(ERROR) << "Minimum size rectangle doesn't fit into rotated image!";
    return crop;
  }
  Quad sized = RectCorners(frame.Centered(size.x, size.y));
  ConstrainToPolygon(outline, smallest, smallest, &sized);
  const float x = place.x - frame.center().x, y = place.y - frame.center().y;
  Quad placed = sized;
  for (Point2f& corner : placed) corner = {corner.x + x, corner.y + y};
  ConstrainToPolygon(outline, sized, sized, &placed);
  return frame.ToCrop(placed);
}

}  // namespace lumora_editing_mobile
