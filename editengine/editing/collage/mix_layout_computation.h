#pragma once

#include <vector>

#include "editing/collage/collage_photo.h"
#include "util/geometry.h"

namespace lumora_editing_collage {

// What the collage shows of a photo, and where. All sides run from 0 to 1: those of the photo for `crop`, those of the
// canvas for the tile.
struct TilePlacement {
  Rectangle<float> crop;
  float half_width = 0;
  float half_height = 0;
  float center_x = 0;  // from the centre of the canvas
  float center_y = 0;
};

// Chooses the layout for the photos and gives each its tile, and the crop that fills the tile and is centred on its
// faces as far as the photo reaches. The photo with the most faces comes to the largest tile where that suits.
// `canvas_ratio` is the canvas's width to its height. False, with `tiles` unchanged, for less than two photos and more
// than nine.
bool ComputeMixLayout(const PhotoList& photo_list, float canvas_ratio, std::vector<TilePlacement>* tiles);

// The tile of a placement on the canvas.
Rectangle<float> DestinationRect(const TilePlacement& placement);

}  // namespace lumora_editing_collage
