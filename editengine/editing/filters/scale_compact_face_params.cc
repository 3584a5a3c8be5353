#include "editing/filters/scale_compact_face_params.h"

#include "base/saturating_int.h"

namespace lumora_editing_core {

bool ScaleCompactFaceParams(int32_t new_width, int32_t new_height, CompactFaceParams* face) {
  if (!face) return false;
  const double x = double(new_width) / face->image_width(), y = double(new_height) / face->image_height();
  face->set_image_width(new_width);
  face->set_image_height(new_height);

  const auto scale_point = [x, y](CompactFaceParams::Point* point) {
    point->set_x(SaturatingInt(point->x() * x));
    point->set_y(SaturatingInt(point->y() * y));
  };
  const auto scale_box = [&scale_point](CompactFaceParams::BoundingBox* box) {
    scale_point(box->mutable_first_point());
    scale_point(box->mutable_second_point());
  };
  if (face->has_bounding_box()) scale_box(face->mutable_bounding_box());
  scale_box(face->mutable_detection_box());  // every face has this one, if only an empty one
  for (auto& landmark : *face->mutable_landmarks()) scale_point(landmark.mutable_point());
  for (auto& landmark : *face->mutable_extended_landmarks()) scale_point(landmark.mutable_point());
  return true;
}

}  // namespace lumora_editing_core
