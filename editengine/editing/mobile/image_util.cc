#include "editing/mobile/image_util.h"

#include <algorithm>

#include "base/log_message.h"
#include "base/saturating_int.h"
#include "util/resize_image.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kAlpha = 3;

bool MakeOpaque(const buffer_t& rgba) {
  if (rgba.elem_size != 1) return false;
  for (int y = 0; y < rgba.extent[1]; ++y) {
    uint8_t* alpha = ElementAt<uint8_t>(rgba, 0, y, kAlpha);
    for (int x = 0; x < rgba.extent[0]; ++x) alpha[x * rgba.stride[0]] = 255;
  }
  return true;
}

}  // namespace

bool ComputeThumbnailSize(int width, int height, int max_width, int max_height, int* new_width, int* new_height) {
  if (width <= 0 || height <= 0) return false;
  const float x = max_width == 0 ? 1 : static_cast<float>(max_width) / width;
  const float y = max_height == 0 ? 1 : static_cast<float>(max_height) / height;
  const float scale = std::min({x, y, 1.0f});
  *new_width = SaturatingInt(0.5f + width * scale);
  *new_height = SaturatingInt(0.5f + height * scale);
  if (*new_width > 0 && *new_height > 0) return true;
  LOG(ERROR) << "ComputeThumbnailSize computed dimension as zero.";
  return false;
}

bool ResizeBilinear(const buffer_t& source, buffer_t* destination) {
  const int32_t *from = source.extent, *to = destination->extent;
  buffer_t input = source;
  return resize_image_bilinear(&input, from[0], from[1], from[2], to[0], to[1], to[2], destination) == 0;
}

bool PackedChunkyRGBAPixelBytesFromPixelBytes(const buffer_t& source, PixelBytes* rgba) {
  const int channels = source.extent[2];
  if (channels != 1 && channels != 3 && channels != 4) {
    LOG(ERROR) << "Unsupported number of channels";
    return false;
  }
  if (!rgba->InitFromDimensions(source.extent[0], source.extent[1], 4, source.elem_size, 1)) {
    LOG(ERROR) << "InitFromDimensions failed";
    return false;
  }
  if (rgba->buffer()->stride[0] != 4) {
    LOG(ERROR) << "Output has a non-chunky layout";
    return false;
  }
  buffer_t colors = source;
  if (channels == 1) {  // the one channel, three times
    colors.extent[2] = 3;
    colors.stride[2] = 0;
  }
  if (!CopyBufferContents(&colors, rgba->buffer())) {
    LOG(ERROR) << "CopyBufferContents failed";
    return false;
  }
  if (channels != 4 && !MakeOpaque(*rgba->buffer())) {
    LOG(ERROR) << "FillBufferWithValue failed";
    return false;
  }
  return true;
}

}  // namespace lumora_editing_mobile
