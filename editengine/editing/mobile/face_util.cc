#include "editing/mobile/face_util.h"

#include <algorithm>
#include <vector>

#include "editing/filters/scale_compact_face_params.h"
#include "editing/mobile/fail.h"

namespace lumora_editing_mobile {

using lumora_editing_core::CompactFaceParams;
using lumora_editing_filters::EditListFaceData;

namespace {

constexpr size_t kMaxBoxes = 10;

// Face records come from stored edit lists too, with any size.
bool KnowsImageSize(const CompactFaceParams& face) { return face.image_width() != 0 && face.image_height() != 0; }

double Area(const CompactFaceParams& face) {
  const auto &min = face.detection_box().first_point(), &max = face.detection_box().second_point();
  return (double(max.x()) - min.x()) * (double(max.y()) - min.y());
}

}  // namespace

bool ScaleFaceData(const EditListFaceData& source, int new_width, int new_height, EditListFaceData* destination) {
  if (source.compact_faces().empty() || (source.image_width() == new_width && source.image_height() == new_height)) {
    *destination = source;
    return true;
  }
  if (&source == destination) return Fail("ScaleFaceData must use two different face data objects");
  destination->clear_service_faces();
  destination->clear_compact_faces();
  if (!ScaleFaces(source.compact_faces(), new_width, new_height, destination->mutable_compact_faces())) {
    return Fail("ScaleFaces failed");
  }
  destination->set_image_width(new_width);
  destination->set_image_height(new_height);
  return true;
}

bool ScaleFaces(int new_width, int new_height, EditListFaceData* faces) {
  if (!faces) return Fail("ScaleFaces: faces is NULL");
  faces->set_image_width(new_width);
  faces->set_image_height(new_height);
  for (CompactFaceParams& face : *faces->mutable_compact_faces()) {
    if (KnowsImageSize(face) && (face.image_width() != new_width || face.image_height() != new_height)) {
      ScaleCompactFaceParams(new_width, new_height, &face);
    }
  }
  return true;
}

bool ScaleFaces(const CompactFaceList& faces, int new_width, int new_height, CompactFaceList* new_faces) {
  if (!new_faces) return Fail("ScaleFaces: new_faces is NULL");
  for (const CompactFaceParams& face : faces) {
    if (!KnowsImageSize(face)) continue;
    *new_faces->Add() = face;
    ScaleCompactFaceParams(new_width, new_height, &new_faces->at(new_faces->size() - 1));
  }
  return true;
}

bool ComputeFaceBoundingBoxes(const EditListFaceData& faces, PixelBytes* boxes) {
  std::vector<const CompactFaceParams*> chosen;
  for (const CompactFaceParams& face : faces.compact_faces()) {
    if (KnowsImageSize(face)) chosen.push_back(&face);
  }
  if (chosen.size() > kMaxBoxes) {
    std::stable_sort(chosen.begin(), chosen.end(), [](auto* a, auto* b) { return Area(*a) > Area(*b); });
    chosen.resize(kMaxBoxes);
  }
  if (!(chosen.empty() ? boxes->InitFromDimensions(1, 1, 1, 1, 32)
                       : boxes->InitFromDimensions(4, chosen.size(), 1, sizeof(float), 32))) {
    return Fail("Failed to initialize PixelBytes.");
  }
  for (size_t i = 0; i < chosen.size(); ++i) {
    const CompactFaceParams& face = *chosen[i];
    const float width = face.image_width(), height = face.image_height();
    const auto &min = face.detection_box().first_point(), &max = face.detection_box().second_point();
    float* row = ElementAt<float>(*boxes->buffer(), 0, i);
    row[0] = min.x() / width;
    row[1] = min.y() / height;
    row[2] = max.x() / width;
    row[3] = max.y() / height;
  }
  return true;
}

}  // namespace lumora_editing_mobile
