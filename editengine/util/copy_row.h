#pragma once

#include <stddef.h>
#include <stdint.h>
#include <string.h>

#include <type_traits>

// Calls loop(stride) with a constant where the stride is a usual one, so that the compiler can make a fast loop of it.
// The loop must capture by value: the compiler then knows that writing pixels doesn't change what it captured.
template <class Loop>
void WithStride(ptrdiff_t stride, const Loop& loop) {
  switch (stride) {
    case 1:
      return loop(std::integral_constant<ptrdiff_t, 1>());
    case 3:
      return loop(std::integral_constant<ptrdiff_t, 3>());
    case 4:
      return loop(std::integral_constant<ptrdiff_t, 4>());
    default:
      return loop(stride);
  }
}

// Sets one channel of a row of pixels, `stride` bytes apart.
inline void FillRow(uint8_t* row, int stride, int width, uint8_t value) {
  WithStride(stride, [=](auto step) {
    for (ptrdiff_t x = 0; x < width; ++x) row[x * step] = value;
  });
}

// Interleaves a row of planes, `plane` elements apart, as RGBA pixels. Opaque ones need no fourth plane. One loop
// writes all four channels: only then does the compiler write whole vectors, and not each byte by itself.
template <class T>
void InterleaveRgbaRow(const T* planes, ptrdiff_t plane, bool is_opaque, int64_t width, T* __restrict rgba) {
  const ptrdiff_t alpha = is_opaque ? 0 : 3 * plane;
  const T opaque = is_opaque ? -1 : 0;
  for (ptrdiff_t x = 0; x < width; ++x) {
    for (int c = 0; c < 3; ++c) rgba[4 * x + c] = planes[x + c * plane];
    rgba[4 * x + 3] = planes[x + alpha] | opaque;
  }
}

// Copies one row of pixels between images of any layout. The strides are those of the dimensions of a buffer_t.
template <class T>
void CopyRow(const T* src, const int32_t* src_stride, T* dst, const int32_t* dst_stride, int64_t width,
             int64_t channels) {
  const auto without_gaps = [&](const int32_t* stride) { return stride[0] == channels && stride[2] == 1; };
  if (without_gaps(src_stride) && without_gaps(dst_stride)) {
    memcpy(dst, src, width * channels * sizeof(T));
    return;
  }
  if (src_stride[0] == 1 && channels == 4 && dst_stride[0] == 4 && dst_stride[2] == 1) {
    return InterleaveRgbaRow(src, src_stride[2], /*is_opaque=*/false, width, dst);
  }
  for (int64_t c = 0; c < channels; ++c, src += src_stride[2], dst += dst_stride[2]) {
    if (src_stride[0] == 1 && dst_stride[0] == 1) {
      memcpy(dst, src, width * sizeof(T));
      continue;
    }
    WithStride(src_stride[0], [=](auto from) {
      WithStride(dst_stride[0], [=](auto to) {
        const T* __restrict in = src;
        T* __restrict out = dst;
        for (ptrdiff_t x = 0; x < width; ++x) out[x * to] = in[x * from];
      });
    });
  }
}
