#include "util/pixel_bytes.h"

#include <limits>

namespace {

constexpr int kAlignment = 32;

}  // namespace

PixelBytes::PixelBytes(Layout layout) : layout_(layout) { InitFromDimensions(1, 1, 1, 1, kAlignment); }

bool PixelBytes::InitFromDimensions(int width, int height, int channels, int elem_size, int alignment) {
  if (width < 1 || height < 1 || channels < 1 || alignment < 1) return false;
  if (elem_size != 1 && elem_size != 2 && elem_size != 4 && elem_size != 8) return false;
  if (width == view_.extent[0] && height == view_.extent[1] && channels == view_.extent[2] &&
      elem_size == view_.elem_size) {
    return true;
  }

  // An image of one channel is planar in every layout.
  const bool is_chunky = layout_ == kChunky && channels > 1;
  const bool is_line_interleaved = layout_ == kLineInterleaved && channels > 1;
  const int64_t row = int64_t{width} * (is_chunky ? channels : 1);
  const int64_t pitch = (row + alignment - 1) / alignment * alignment;
  int64_t bytes = elem_size;
  for (const int64_t factor : {pitch, int64_t{height}, int64_t{is_chunky ? 1 : channels}}) {
    if (factor > std::numeric_limits<int32_t>::max() / bytes) return false;
    bytes *= factor;
  }

  view_ = {};
  storage_.reset();  // first, so that both need not fit in memory
  storage_.reset(static_cast<uint8_t*>(AllocateBlock(bytes)));
  if (!storage_) return false;

  view_.host = storage_.get();
  view_.elem_size = elem_size;
  view_.extent[0] = width;
  view_.extent[1] = height;
  view_.extent[2] = channels;
  view_.stride[0] = is_chunky ? channels : 1;
  view_.stride[1] = is_line_interleaved ? channels * pitch : pitch;
  view_.stride[2] = is_chunky ? 1 : is_line_interleaved ? pitch : pitch * height;
  view_.stride[3] = bytes / elem_size;
  return true;
}

bool PixelBytes::InitFromBuffer(const buffer_t& source) {
  return source.host &&
         InitFromDimensions(source.extent[0], source.extent[1], source.extent[2], source.elem_size, kAlignment) &&
         CopyBufferContents(&source, &view_);
}

bool PixelBytes::InitFromPixelBytes(const PixelBytes& source, bool copy_contents) {
  if (&source == this) return false;
  if (copy_contents) return InitFromBuffer(source.view_);
  return InitFromDimensions(source.width(), source.height(), source.channels(), source.view_.elem_size, kAlignment);
}
