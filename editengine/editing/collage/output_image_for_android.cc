#include "editing/collage/output_image_for_android.h"

#include <algorithm>

#include "base/saturating_int.h"
#include "util/resize_image.h"

namespace lumora_editing_collage {
namespace {

// A view of the pixels in this part of an image.
buffer_t ViewOfPart(const PixelBytes& image, const Rectangle<float>& part) {
  const int x = SaturatingInt(part.min.x * image.width()), y = SaturatingInt(part.min.y * image.height());
  buffer_t view = *image.buffer();
  view.host = ElementAt<uint8_t>(view, x, y);
  // Rounding must not reach beyond the border.
  view.extent[0] = std::min(SaturatingInt(part.Width() * image.width()), image.width() - x);
  view.extent[1] = std::min(SaturatingInt(part.Height() * image.height()), image.height() - y);
  return view;
}

}  // namespace

bool OutputImageForAndroid::Init(int width, int height) {
  // The rows have no gaps, so that all channels can be filled as one.
  return image_.InitFromDimensions(width, height, 4, 1, 1) &&
         FillBufferWithValue(MakeBuffer(image_.buffer()->host, {4 * width, height}, {0, 1}), 255, 0);
}

void OutputImageForAndroid::DrawTile(const PixelBytes& photo, const Rectangle<float>& src,
                                     const Rectangle<float>& dst) {
  buffer_t crop = ViewOfPart(photo, src), tile = ViewOfPart(image_, dst);
  if (std::min({crop.extent[0], crop.extent[1], tile.extent[0], tile.extent[1]}) < 1) return;
  resize_image_bilinear(&crop, crop.extent[0], crop.extent[1], crop.extent[2], tile.extent[0], tile.extent[1],
                        tile.extent[2], &tile);
}

}  // namespace lumora_editing_collage
