/*
 * Describes images in memory and copies or fills them row by row in parallel. The copies first
 * find the area that both images share, then leave each row to a helper that takes the strides of
 * both sides, so any two layouts can meet. The element size selects only an unsigned type of equal
 * width; the bits are moved unchanged.
 */
#include "util/buffer.h"

#include <algorithm>
#include <numeric>

#include "base/log_message.h"
#include "thread/parallel_for.h"
#include "util/copy_row.h"

namespace {

// The coordinates that two images share in one dimension: from `first` up to `end`.
struct Overlap {
  // Ends are computed in 64 bits, as `min` plus `extent` can exceed 32. Ranges from 0 to 19 and
  // from 40 to 59 give first 40 and end 19, which callers read as empty.
  Overlap(const buffer_t& a, const buffer_t& b, int d)
      : first(std::max(a.min[d], b.min[d])),
        end(std::min(int64_t{a.min[d]} + a.extent[d], int64_t{b.min[d]} + b.extent[d])) {}
  int64_t first, end;
};

// An image without a channel dimension has one channel.
int Channels(const buffer_t& buffer) { return buffer.extent[2] == 0 ? 1 : buffer.extent[2]; }

template <class T>
void CopyElements(const buffer_t& src, const buffer_t& dst) {
  const Overlap x(src, dst, 0), y(src, dst, 1);
  // Channels are paired by position from each image's own first one, and surplus ones are left
  // alone: from four channels into three, the fourth is not copied.
  const int channels = std::min(Channels(src), Channels(dst));
  if (x.first >= x.end || y.first >= y.end) return;
  ParallelFor(y.first, y.end - y.first, [&](int row) {
    CopyRow(ElementAt<T>(src, x.first, row, src.min[2]), src.stride, ElementAt<T>(dst, x.first, row, dst.min[2]),
            dst.stride, x.end - x.first, channels);
  });
}

}  // namespace

bool CopyBufferContents(const buffer_t* src, buffer_t* dst) {
  // An empty overlap is not a failure: the result is then true, with nothing written.
  if (!src || !dst || !src->host || !dst->host || src->elem_size != dst->elem_size) return false;
  switch (src->elem_size) {
    case 1:
      CopyElements<uint8_t>(*src, *dst);
      return true;
    case 2:
      CopyElements<uint16_t>(*src, *dst);
      return true;
    case 4:
      CopyElements<uint32_t>(*src, *dst);
      return true;
    case 8:
      CopyElements<uint64_t>(*src, *dst);
      return true;
    default:
      return false;
  }
}

bool CopyToRgba(const buffer_t& src, buffer_t* rgba) {
  if (src.extent[2] != 3) return CopyBufferContents(&src, rgba);
  // When both images cover the same x and y, one pass can write colour and alpha together. It
  // needs byte elements that lie side by side in each source row, as in planar and
  // line-interleaved images.
  const bool covers =
      std::equal(src.min, src.min + 2, rgba->min) && std::equal(src.extent, src.extent + 2, rgba->extent);
  if (!covers || !src.host || src.stride[0] != 1 || src.elem_size != 1) {
    // The general way: copy three channels, then set the fourth to 255 in the whole destination,
    // also where the source has no pixels.
    return CopyBufferContents(&src, rgba) && FillBufferWithValue(*rgba, 255, /*first_channel=*/3);
  }
  ParallelFor(src.min[1], src.extent[1], [&](int y) {
    InterleaveRgbaRow(ElementAt<uint8_t>(src, src.min[0], y, src.min[2]), src.stride[2], /*is_opaque=*/true,
                      src.extent[0], ElementAt<uint8_t>(*rgba, src.min[0], y, rgba->min[2]));
  });
  return true;
}

bool FillBufferWithValue(const buffer_t& buffer, uint8_t value, int first_channel) {
  if (!buffer.host || buffer.elem_size != 1) return false;
  ParallelFor(0, buffer.extent[1], [&](int y) {
    // Counts from the image's first channel. With `first_channel` 3 and three channels nothing is
    // set, and the result is still true.
    for (int c = first_channel; c < Channels(buffer); ++c) {
      FillRow(ElementAt<uint8_t>(buffer, buffer.min[0], int64_t{buffer.min[1]} + y, int64_t{buffer.min[2]} + c),
              buffer.stride[0], buffer.extent[0], value);
    }
  });
  return true;
}

std::vector<int> MakeIdentityPermutation(int n) {
  std::vector<int> permutation(n);
  std::iota(permutation.begin(), permutation.end(), 0);
  return permutation;
}

bool internal::IsPermutation(const std::vector<int>& list) {
  const std::vector<int> identity = MakeIdentityPermutation(list.size());
  // The list {0, 0, 2} fails, since 0 ... 2 holds a single 0.
  return std::is_permutation(list.begin(), list.end(), identity.begin());
}

buffer_t internal::MakeBuffer(void* host, int elem_size, const std::vector<int>& sizes,
                              const std::vector<int>& permutation) {
  CHECK(sizes.size() <= 4);
  CHECK(permutation.size() == sizes.size());
  // Must precede the loop below, which uses the entries as indices into the arrays.
  CHECK(internal::IsPermutation(permutation));
  // Dimensions that the list doesn't name keep their place at the end. Their extent is 0, so they
  // must come after the real ones, whose strides would otherwise become 0.
  std::vector<int> order = MakeIdentityPermutation(4);
  std::copy(permutation.begin(), permutation.end(), order.begin());

  buffer_t buffer;
  buffer.host = static_cast<uint8_t*>(host);
  buffer.elem_size = elem_size;
  buffer.host_dirty = true;
  std::copy(sizes.begin(), sizes.end(), buffer.extent);
  // For sizes {5, 4, 4} and the order 2, 0, 1, 3 the strides are 1 for channels, 4 for x, 4 * 5 =
  // 20 for y and 80 for the last dimension.
  int64_t stride = 1;
  for (const int dimension : order) {
    buffer.stride[dimension] = stride;
    stride *= buffer.extent[dimension];
  }
  return buffer;
}
