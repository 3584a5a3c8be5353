#pragma once

#include <span>

namespace lumora_editing_collage {

// Where a photo goes on the canvas, whose sides run from 0 to 1; y grows downwards.
struct LayoutTile {
  float x, y, width, height;
};

// One way to fill a canvas. The tiles leave margins and stand in the order of their shapes, from the narrowest to the
// widest.
struct CollageLayout {
  static constexpr int kMaxPhotoCount = 9;

  int photo_count;
  LayoutTile tile_table[kMaxPhotoCount];  // one for each photo, then empty ones

  std::span<const LayoutTile> tiles() const { return {tile_table, static_cast<size_t>(photo_count)}; }
};

// The layouts for so many photos: none below two and above nine. Where there are two, the first suits photos whose
// content is tall, and the second photos whose content is wide.
std::span<const CollageLayout> LayoutsFor(int photo_count);

// How many pixels the shorter side of a photo needs to fill any tile of a canvas with this side in full detail; at
// least 800.
int MaxSizeForInput(int photo_count, int size);

}  // namespace lumora_editing_collage
