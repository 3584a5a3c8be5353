#pragma once

#include "editing/collage/collage_creation.h"

namespace lumora_editing_collage {

// A canvas in memory: white and opaque, with the channels of an Android bitmap.
class OutputImageForAndroid : public OutputImage {
 public:
  bool Init(int width, int height) override;

  // Scales a part of the photo into a part of the canvas; the sides of both run from 0 to 1. Parts without a whole
  // pixel draw nothing, and what cannot be drawn for lack of memory stays as it is. Threads may draw at once where
  // their tiles don't touch.
  void DrawTile(const PixelBytes& photo, const Rectangle<float>& src, const Rectangle<float>& dst);

  const uint8_t* pixels() const { return image_.buffer()->host; }

 private:
  PixelBytes image_{PixelBytes::kChunky};
};

}  // namespace lumora_editing_collage
