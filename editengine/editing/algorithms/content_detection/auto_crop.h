#pragma once

#include <vector>

#include "editing/filters/compact_face_params.pb.h"
#include "util/buffer.h"

namespace lumora_editing_content_detection {

// Pixels of an image, with both ends.
struct CropBox {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
  int pixel_count = 0;  // how many blocks with much detail a region has
};

// Proposes crops of an RGB photo: the boxes of its large regions with much detail, or only of those that touch a face
// if there are any. With `single_box` the result is one box round all of these, or the whole photo when there are none;
// otherwise the whole photo may be among them. The faces are in pixels of the photo.
//
// False when there is no memory or the photo is empty or too narrow; the boxes are then unchanged.
bool AutoCropHaar(const buffer_t& image,
                  const google::protobuf::RepeatedPtrField<lumora_editing_core::CompactFaceParams>& faces,
                  bool single_box, std::vector<CropBox>* boxes);

}  // namespace lumora_editing_content_detection
