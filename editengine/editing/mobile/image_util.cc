#include "editing/mobile/image_util.h"

#include <algorithm>

#include "base/saturating_int.h"
#include "editing/mobile/fail.h"
#include "util/resize_image.h"

namespace lumora_editing_mobile {

bool ComputeThumbnailSize(int width, int height, int max_width, int max_height, int* new_width, int* new_height) {
  if (width <= 0 || height <= 0) return false;
  const float x = max_width == 0 ? 1 : static_cast<float>(max_width) / width;
  const float y = max_height == 0 ? 1 : static_cast<float>(max_height) / height;
  const float scale = std::min({x, y, 1.0f});
  *new_width = SaturatingInt(0.5f + width * scale);
  *new_height = SaturatingInt(0.5f + height * scale);
  if (*new_width > 0 && *new_height > 0) return true;
  return Fail("ComputeThumbnailSize computed dimension as zero.");
}

bool ResizeBilinear(const buffer_t& source, buffer_t* destination) {
  const int32_t *from = source.extent, *to = destination->extent;
  buffer_t input = source;
  return resize_image_bilinear(&input, from[0], from[1], from[2], to[0], to[1], to[2], destination) == 0;
}

bool PackedChunkyRGBAPixelBytesFromPixelBytes(const buffer_t& source, PixelBytes* rgba) {
  const int channels = source.extent[2];
  if (channels != 1 && channels != 3 && channels != 4) return Fail("Unsupported number of channels");
  if (!rgba->InitFromDimensions(source.extent[0], source.extent[1], 4, source.elem_size, 1)) {
    return Fail("InitFromDimensions failed");
  }
  if (rgba->buffer()->stride[0] != 4) return Fail("Output has a non-chunky layout");
  buffer_t colors = source;
  if (channels == 1) {  // the one channel, three times
    colors.extent[2] = 3;
    colors.stride[2] = 0;
  }
  return CopyToRgba(colors, rgba->buffer()) || Fail("CopyBufferContents failed");
}

}  // namespace lumora_editing_mobile
