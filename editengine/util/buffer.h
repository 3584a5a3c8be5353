#pragma once

#include <stdint.h>

#include <vector>

// How every image pipeline sees an image. Whoever fills it in owns the memory behind `host`.
//
// Dimension 0 is the column (x), 1 the row (y), 2 the channel; 3 is not used. A dimension that the image doesn't have
// has extent 0. Strides are counted in elements:
//   chunky            channels, row pitch, 1
//   planar            1, row pitch, row pitch x height
//   line-interleaved  1, channels x row pitch, row pitch
struct buffer_t {
  uint64_t dev = 0;         // handle of device memory, which this system doesn't have
  uint8_t* host = nullptr;  // the element at the coordinates `min`; null to ask a pipeline what it would touch
  int32_t extent[4] = {};
  int32_t stride[4] = {};
  int32_t min[4] = {};
  int32_t elem_size = 0;  // bytes: 1, 2, 4 or 8
  bool host_dirty = false;
  bool dev_dirty = false;
};
static_assert(sizeof(void*) != 4 || sizeof(buffer_t) == 72);

// The address of an element by its coordinates; `c` counts only when the image has channels.
template <class T>
T* ElementAt(const buffer_t& buffer, int64_t x, int64_t y, int64_t c = 0) {
  int64_t offset = (x - buffer.min[0]) * buffer.stride[0] + (y - buffer.min[1]) * buffer.stride[1];
  if (buffer.extent[2] != 0) offset += (c - buffer.min[2]) * buffer.stride[2];
  return reinterpret_cast<T*>(buffer.host) + offset;
}

// Copies what two images of equal element size have in common, by coordinates, whatever their layouts. False when an
// image is missing or the element sizes differ.
bool CopyBufferContents(const buffer_t* src, buffer_t* dst);

// The same into RGBA pixels. An image with three channels, which must be bytes, makes all of them opaque.
bool CopyToRgba(const buffer_t& src, buffer_t* rgba);

// Sets every element of the channels from `first_channel` on. False when the image is missing or its elements are no
// bytes.
bool FillBufferWithValue(const buffer_t& buffer, uint8_t value, int first_channel);

// 0, 1, ... n - 1.
std::vector<int> MakeIdentityPermutation(int n);

namespace internal {

// Whether the list holds each of 0 ... size - 1 exactly once.
bool IsPermutation(const std::vector<int>& list);

buffer_t MakeBuffer(void* host, int elem_size, const std::vector<int>& sizes, const std::vector<int>& permutation);

}  // namespace internal

// Describes an image without gaps in memory of the caller. `permutation` lists the dimensions from the innermost
// (stride 1) outwards: an RGBA image has the sizes {width, height, 4} and the permutation {2, 0, 1}. More than four
// sizes or a list that is no permutation of them end the process.
template <class T>
buffer_t MakeBuffer(T* host, const std::vector<int>& sizes, const std::vector<int>& permutation) {
  return internal::MakeBuffer(host, sizeof(T), sizes, permutation);
}
