#pragma once

#include <stdint.h>

#include "editing/filters/compact_face_params.pb.h"

namespace lumora_editing_core {

// Converts the pixel positions of a face from the size of its image, which it must know, to another size. Positions
// with depth stay as the landmark finder reported them. False when there is no face.
bool ScaleCompactFaceParams(int32_t new_width, int32_t new_height, CompactFaceParams* face);

}  // namespace lumora_editing_core
