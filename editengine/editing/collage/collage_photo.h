#pragma once

#include <deque>

#include "editing/filters/edit_list.pb.h"
#include "util/pixel_bytes.h"

namespace lumora_editing_collage {

// One input photo of a collage.
struct CollagePhoto {
  // Starts as one white pixel without faces.
  CollagePhoto() { *image.buffer()->host = 255; }

  PixelBytes image{PixelBytes::kChunky};
  lumora_editing_filters::EditListFaceData faces;  // the compact records, in pixels of the image
};

// In the order in which the application gave them.
using PhotoList = std::deque<CollagePhoto>;

}  // namespace lumora_editing_collage
