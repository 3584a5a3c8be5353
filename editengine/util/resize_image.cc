#include "util/resize_image.h"

#include <algorithm>

#include "util/blend.h"
#include "util/copy_row.h"
#include "util/pipeline.h"

namespace {

// How many rows one task computes: neighbours share source rows.
constexpr int kBandHeight = 16;

// Where the positions of the result lie in the source, in one dimension.
class Axis {
 public:
  Axis(int src_size, int dst_size) : last_(std::max(src_size, 1) - 1) {
    const int steps = std::max(dst_size - 1, 1);
    step_ = (last_ * kOne + steps / 2) / steps;
  }

  // A position lies between two source coordinates, or on one; `weight` is that of the second, out of 255.
  struct Sample {
    int first, second;
    uint8_t weight;
  };
  Sample At(int64_t position) const {
    const int64_t place = position * step_;
    return {Clamp(place >> 16), Clamp((place >> 16) + 1), static_cast<uint8_t>((place & (kOne - 1)) / 257)};
  }

  Range Reads(const Range& positions) const { return {At(positions.first).first, At(positions.last).second}; }

 private:
  static constexpr int64_t kOne = 1 << 16;

  int Clamp(int64_t coordinate) const { return std::clamp<int64_t>(coordinate, 0, last_); }

  int64_t last_;
  int64_t step_;  // between neighbours of the result, in 1/65536 of a source pixel
};

// The inner loops take their arguments by value: the compiler then knows that writing pixels doesn't change them.

void InterpolateRow(const uint8_t* source, const Axis::Sample* columns, int width, uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x) {
    out[x] = Blend(source[columns[x].first], source[columns[x].second], columns[x].weight);
  }
}

void BlendRows(const uint8_t* a, const uint8_t* b, uint8_t weight, int width, uint8_t* out, int stride) {
  WithStride(stride, [=](auto step) {
    for (ptrdiff_t x = 0; x < width; ++x) out[x * step] = Blend(a[x], b[x], weight);
  });
}

// One call, after its checks.
struct Resize {
  const buffer_t& input;
  const buffer_t& output;
  int src_channels;
  Axis vertical;
  const Axis::Sample* columns;  // for each column of the output, as distances from the first pixel of an input row

  int ComputeBand(int64_t first_row, int64_t last_row) const;
};

int Resize::ComputeBand(int64_t first_row, int64_t last_row) const {
  // Two source rows in the width of the output, one with an even number and one with an odd: the next row often needs
  // them again.
  const int width = output.extent[0];
  Scratch<uint8_t> y_interpolated;
  if (const int status = y_interpolated.Allocate("y_interpolated", int64_t{2} * width)) return status;

  for (int64_t c = RangeOf(output, 2).first; c <= RangeOf(output, 2).last; ++c) {
    int held[2] = {-1, -1};
    const auto source_row = [&](int number) {
      uint8_t* const row = &y_interpolated[number % 2 * ptrdiff_t{width}];
      if (held[number % 2] != number) {
        InterpolateRow(ElementAt<uint8_t>(input, input.min[0], number, c), columns, width, row);
        held[number % 2] = number;
      }
      return row;
    };
    for (int64_t y = first_row; y <= last_row; ++y) {
      uint8_t* const out = ElementAt<uint8_t>(output, output.min[0], y, c);
      if (c >= src_channels) {
        FillRow(out, output.stride[0], width, 255);
        continue;
      }
      const Axis::Sample sample = vertical.At(y);
      const uint8_t* const first = source_row(sample.first);
      const uint8_t* const second = sample.weight == 0 ? first : source_row(sample.second);
      BlendRows(first, second, sample.weight, width, out, output.stride[0]);
    }
  }
  return 0;
}

}  // namespace

int resize_image_bilinear(buffer_t* input, int src_width, int src_height, int src_channels, int dst_width,
                          int dst_height, int /*dst_channels*/, buffer_t* resize_image_bilinear_output) {
  buffer_t* const output = resize_image_bilinear_output;
  if (const int status = CheckNotNull({{"input", input}, {"resize_image_bilinear_output", output}})) return status;

  const Axis horizontal(src_width, dst_width), vertical(src_height, dst_height);
  const Range x = RangeOf(*output, 0), y = RangeOf(*output, 1), c = RangeOf(*output, 2);
  const Range read_channels = {std::min<int64_t>(c.first, src_channels - 1),
                               std::min<int64_t>(c.last, src_channels - 1)};
  if (const auto status = CheckArguments(
          {{BufferArgument::kInput, "input", input, kUint8, {horizontal.Reads(x), vertical.Reads(y), read_channels}},
           {BufferArgument::kOutput, "resize_image_bilinear_output", output, kUint8, {x, y, c}}})) {
    return *status;
  }

  Scratch<Axis::Sample> columns;
  if (const int status = columns.Allocate("x_samples", x.size())) return status;
  for (int i = 0; i < x.size(); ++i) {
    const Axis::Sample sample = horizontal.At(x.first + i);
    columns[i] = {(sample.first - input->min[0]) * input->stride[0], (sample.second - input->min[0]) * input->stride[0],
                  sample.weight};
  }

  const Resize resize = {*input, *output, src_channels, vertical, columns.get()};
  const int bands = (y.size() + kBandHeight - 1) / kBandHeight;
  return ParallelFor(0, bands, [&](int band) {
    const int64_t first_row = y.first + int64_t{band} * kBandHeight;
    return resize.ComputeBand(first_row, std::min(first_row + kBandHeight - 1, y.last));
  });
}
