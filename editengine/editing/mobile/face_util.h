#pragma once

#include "editing/filters/edit_list.pb.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

using CompactFaceList = google::protobuf::RepeatedPtrField<lumora_editing_core::CompactFaceParams>;

// The faces of a photo for an image of another size. A list of the size wanted is copied whole; else only the compact
// records go over. Source and destination must be two objects. False when that fails, which is logged.
bool ScaleFaceData(const lumora_editing_filters::EditListFaceData& source, int new_width, int new_height,
                   lumora_editing_filters::EditListFaceData* destination);

// Rescales the compact records in place, but for those that don't know the size of their image.
bool ScaleFaces(int new_width, int new_height, lumora_editing_filters::EditListFaceData* faces);

// Appends rescaled copies, leaving out the records that don't know the size of their image.
bool ScaleFaces(const CompactFaceList& faces, int new_width, int new_height, CompactFaceList* new_faces);

// The boxes of the faces, at most the ten largest, as image pipelines take them: a row of four floats for each face,
// x0, y0, x1 and y1 in fractions of the image. Without faces the result is an image of one byte. False when there is no
// memory, which is logged.
bool ComputeFaceBoundingBoxes(const lumora_editing_filters::EditListFaceData& faces, PixelBytes* boxes);

}  // namespace lumora_editing_mobile
