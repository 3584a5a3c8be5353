#pragma once

#include <memory>

#include "util/buffer.h"
#include "util/memory_block.h"

// An image that owns its pixels and gives the view of them that pipelines take. The first pixel lies on a 32-byte
// boundary.
//
// Each Init function returns false when it fails. One thread at a time may change an image; several may read it.
class PixelBytes {
 public:
  enum Layout { kChunky, kPlanar, kLineInterleaved };

  // Starts as an image of one pixel with one channel.
  explicit PixelBytes(Layout layout = kPlanar);
  PixelBytes(const PixelBytes&) = delete;
  PixelBytes& operator=(const PixelBytes&) = delete;

  // Gives the image another size; `alignment` is that of the rows, in elements. The pixels are not initialised. With
  // the sizes that it has already, an image keeps its pixels and the alignment of its rows. Refuses sizes below 1,
  // element sizes other than 1, 2, 4 and 8, and images of 2 GiB and more, and is then unchanged; without memory it is
  // left empty.
  bool InitFromDimensions(int width, int height, int channels, int elem_size, int alignment);

  // Takes the size of another image (rows aligned to 32 elements) and copies its pixels, or only the size. The layout
  // stays.
  bool InitFromBuffer(const buffer_t& source);
  bool InitFromPixelBytes(const PixelBytes& source, bool copy_contents);

  int width() const { return view_.extent[0]; }
  int height() const { return view_.extent[1]; }
  int channels() const { return view_.extent[2]; }

  // A caller may narrow the extents of the view; the pixels and strides stay.
  buffer_t* buffer() { return &view_; }
  const buffer_t* buffer() const { return &view_; }

 private:
  const Layout layout_;
  struct Free {
    void operator()(uint8_t* block) const { FreeBlock(block); }
  };
  std::unique_ptr<uint8_t, Free> storage_;
  buffer_t view_;
};
