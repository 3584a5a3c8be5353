#include "editing/filters/grayscale_filters.h"

#include "base/saturating_int.h"
#include "editing/filters/exponential.h"
#include "editing/filters/rgb_row.h"
#include "editing/filters/whole_range.h"
#include "util/pipeline.h"

namespace {

void ComputeLuma(RgbRow in, int width, uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x) out[x] = (13936u * in.r[x] + 46868u * in.g[x] + 4731u * in.b[x] + 32768) / 65535;
}

void ScaleLevels(const uint8_t* in, uint8_t black, float scale, int width, uint8_t* out) {
  for (int x = 0; x < width; ++x) out[x] = SaturatingInt<uint8_t>(scale * (in[x] - black));
}

}  // namespace

int grayscale_filter(buffer_t* input, buffer_t* grayscale) {
  if (const int status = CheckNotNull({{"input", input}, {"grayscale", grayscale}})) return status;

  const Range x = RangeOf(*grayscale, 0), y = RangeOf(*grayscale, 1);
  if (const auto status =
          CheckArguments({{BufferArgument::kOutput, "grayscale", grayscale, kUint8, {x, y}, {Stride(0, 1)}},
                          {BufferArgument::kInput, "input", input, kUint8, {x, y, {0, 2}}, {Stride(0, 1)}}})) {
    return *status;
  }
  return ParallelFor(y.first, y.size(), [&](int row) {
    ComputeLuma(RgbRow(*input, x.first, row), x.size(), ElementAt<uint8_t>(*grayscale, x.first, row));
  });
}

int normalize_filter(buffer_t* input, buffer_t* result) {
  if (const int status = CheckNotNull({{"input", input}, {"result", result}})) return status;

  const Range x = RangeOf(*result, 0), y = RangeOf(*result, 1), c = RangeOf(*result, 2);
  // The levels are stretched by those of the whole input.
  const Range all_x = Hull(x, RangeOf(*input, 0)), all_y = Hull(y, RangeOf(*input, 1));
  if (const auto status =
          CheckArguments({{BufferArgument::kInput, "input", input, kUint8, {all_x, all_y, c}, {Stride(0, 1)}},
                          {BufferArgument::kOutput, "result", result, kUint8, {x, y, c}, {Stride(0, 1)}}})) {
    return *status;
  }

  for (int64_t channel = c.first; channel <= c.last; ++channel) {
    uint8_t black = 255, white = 0;
    for (int64_t row = all_y.first; row <= all_y.last; ++row) {
      const uint8_t* const levels = ElementAt<uint8_t>(*input, all_x.first, row, channel);
      for (int i = 0; i < all_x.size(); ++i) {
        black = std::min(black, levels[i]);
        white = std::max(white, levels[i]);
      }
    }
    const float scale = white > black ? 255.0f / (white - black) : 1;
    ParallelFor(y.first, y.size(), [&](int row) {
      ScaleLevels(ElementAt<uint8_t>(*input, x.first, row, channel), black, scale, x.size(),
                  ElementAt<uint8_t>(*result, x.first, row, channel));
    });
  }
  return 0;
}

int gaussian_weighted_mean(buffer_t* input, float mean_x, float mean_y, buffer_t* result) {
  if (const int status = CheckNotNull({{"input", input}, {"result", result}})) return status;

  const int width = input->extent[0], height = input->extent[1], channels = input->extent[2];
  if (const auto status = CheckArguments(
          {{BufferArgument::kInput,
            "input",
            input,
            kUint8,
            {WholeRange(*input, 0), WholeRange(*input, 1), WholeRange(*input, 2)},
            {Stride(0, 1)}},
           {BufferArgument::kOutput, "result", result, kFloat32, {{0, 0}}, {Stride(0, 1)}, {{"x", 0, {0, 0}}}}})) {
    return *status;
  }

  // The order of all sums is fixed, so that the result doesn't depend on the number of workers.
  Scratch<float> weights;
  if (const int status = weights.Allocate("sample_zero_mean_gaussian_2d", int64_t{width} * height)) return status;
  const float variance_x = width * (width * 0.25f) * 0.25f, variance_y = height * (height * 0.25f) * 0.25f;
  ParallelFor(0, height, [&](int y) {
    const float dy = y - mean_y;
    for (int x = 0; x < width; ++x) {
      const float dx = x - mean_x;
      weights[int64_t{y} * width + x] = Exponential((dy * dy / variance_y + dx * dx / variance_x) * -0.5f);
    }
  });

  float total = 0;
  for (int64_t i = 0; i < int64_t{width} * height; ++i) total += weights[i];
  if (total == 0) total = 1;
  float mean = 0;
  for (int c = 0; c < channels; ++c) {
    float sum = 0;
    for (int y = 0; y < height; ++y) {
      const uint8_t* const levels = ElementAt<uint8_t>(*input, 0, y, c);
      for (int x = 0; x < width; ++x) sum += weights[int64_t{y} * width + x] * levels[x];
    }
    mean += sum / total;
  }
  *ElementAt<float>(*result, 0, 0) = mean / channels;
  return 0;
}
