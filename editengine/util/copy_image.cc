/*
 * Copies 8-bit images by coordinates and writes 255 where the source has nothing.
 * `CopyUint8Buffer` completes descriptors that lack dimensions and calls the filter, which checks
 * its arguments and then computes the output rows in parallel. Each row is filled first if the
 * source can't cover it, then overwritten with what the source holds.
 */
#include "util/copy_image.h"

#include <algorithm>

#include "util/copy_row.h"
#include "util/pipeline.h"

namespace {

constexpr uint8_t kOutside = 255;

// Both ends are inclusive. Ranges that don't meet give a `last` below `first`: 0 to 4 and 10 to 12
// become 10 to 4.
Range Intersection(const Range& a, const Range& b) { return {std::max(a.first, b.first), std::min(a.last, b.last)}; }

// One row of the output, in all channels, at one coordinate w of the fourth dimension.
void ComputeRow(const buffer_t& in, const buffer_t& out, int64_t y, int64_t w) {
  const auto element = [&](const buffer_t& image, int64_t x, int64_t c) {
    // `ElementAt` knows three dimensions, so the step along the fourth is added here.
    return ElementAt<uint8_t>(image, x, y, c) + (w - image.min[3]) * image.stride[3];
  };
  const Range x = Intersection(RangeOf(in, 0), RangeOf(out, 0)), c = Intersection(RangeOf(in, 2), RangeOf(out, 2));
  const auto holds = [&](int d, int64_t coordinate) {
    return RangeOf(in, d).first <= coordinate && coordinate <= RangeOf(in, d).last;
  };
  const bool is_inside = holds(1, y) && holds(3, w) && x.size() > 0 && c.size() > 0;
  // From three channels into four, `c` has size 3, so the row is filled in all channels; the copy
  // then replaces three, and the fourth stays 255.
  if (!is_inside || x.size() < out.extent[0] || c.size() < out.extent[2]) {
    for (int64_t channel = out.min[2]; channel <= RangeOf(out, 2).last; ++channel) {
      FillRow(element(out, out.min[0], channel), out.stride[0], out.extent[0], kOutside);
    }
  }
  if (is_inside) {
    CopyRow(element(in, x.first, c.first), in.stride, element(out, x.first, c.first), out.stride, x.size(), c.size());
  }
}

}  // namespace

int copy_image_uint8_filter(buffer_t* copy_input, buffer_t* copy_output) {
  // Comes first, since the ranges below are read through both pointers.
  if (const int status = CheckNotNull({{"copy_input", copy_input}, {"copy_output", copy_output}})) return status;
  std::vector<Range> read, written;
  for (int d = 0; d < 4; ++d) {
    written.push_back(RangeOf(*copy_output, d));
    // The input is asked only for coordinates within its own range, so an output may reach beyond
    // it.
    read.push_back(Clamp(written[d], RangeOf(*copy_input, d)));
  }
  if (const auto status = CheckArguments({{BufferArgument::kInput, "copy_input", copy_input, kUint8, read},
                                          {BufferArgument::kOutput, "copy_output", copy_output, kUint8, written}})) {
    // Any status present ends the call, even 0.
    return *status;
  }
  return ParallelFor(copy_output->min[1], copy_output->extent[1], [&](int y) {
    for (int64_t w = written[3].first; w <= written[3].last; ++w) ComputeRow(*copy_input, *copy_output, y, w);
  });
}

bool CopyUint8Buffer(const buffer_t& source, const buffer_t& destination) {
  // Copies of the descriptors, so the changes below don't reach the caller's; the pixels are
  // shared.
  buffer_t images[] = {source, destination};
  for (buffer_t& image : images) {
    if (!image.host || image.extent[0] <= 0 || image.extent[1] <= 0) return false;
    for (int d = 0; d < 4; ++d) {
      // Only the third and fourth dimension can still be 0 here. A 3 x 2 image becomes 3 x 2 x 1 x
      // 1, which gives the loops over channels and w one turn.
      if (image.extent[d] == 0) image.extent[d] = 1;
      if (image.stride[d] == 0) image.stride[d] = 1;
    }
  }
  return copy_image_uint8_filter(&images[0], &images[1]) == 0;
}
