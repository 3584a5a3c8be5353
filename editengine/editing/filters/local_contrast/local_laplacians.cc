#include "editing/filters/local_contrast/local_laplacians.h"

#include "editing/filters/local_contrast/add_detail.h"
#include "editing/filters/local_contrast/pyramid.h"
#include "editing/filters/local_contrast/remapping.h"

namespace local_contrast {
namespace {

// Rows as add_detail.h describes them: stored ones, and those that a table gives for the intensities of a level.
template <class Size>
auto StoredRow(const uint8_t* pixels, Size pixel_size) {
  return [=](int x) { return pixels + x * pixel_size; };
}
template <class Size>
auto LookedUpRow(const uint8_t* pixels, const uint8_t* table, Size pixel_size) {
  return [=](int x) { return table + pixels[x] * pixel_size; };
}

// Calls loop(pixel_size). The usual size is a constant, for which the compiler makes a faster loop.
template <class Loop>
void WithPixelSize(int pixel_size, const Loop& loop) {
  constexpr int kUsual = 16;
  if (pixel_size == kUsual) {
    loop(std::integral_constant<int, kUsual>());
  } else {
    loop(pixel_size);
  }
}

// Reduces two rows of pixels of `pixel_size` bytes.
template <class Row, class Size>
void ReducePixels(Row upper, Row lower, int width, Size pixel_size, uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x, out += pixel_size) {
    const uint8_t *a = upper(2 * x), *b = lower(2 * x), *c = upper(2 * x + 1), *d = lower(2 * x + 1);
    for (int i = 0; i < pixel_size; ++i) out[i] = Reduce(Reduce(a[i], b[i]), Reduce(c[i], d[i]));
  }
}

// Enlarges such pixels, but only vertically.
template <class Row, class Size>
void EnlargePixels(Row covering, Row beside, int width, Size pixel_size, uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x, out += pixel_size) {
    const uint8_t *a = covering(x), *b = beside(x);
    for (int i = 0; i < pixel_size; ++i) out[i] = Enlarge(a[i], b[i]);
  }
}

// One call, after its checks. Three pyramids: the reduced input; what the references make of it, from the remapping
// level up; and the output, which begins at the top and receives the detail of each level on its way down.
class Filter {
 public:
  Filter(int remapping_level, int levels, const PyramidAxis& x, const PyramidAxis& y, const buffer_t& input,
         const buffer_t& result)
      : remapping_level_(remapping_level), top_(levels - 1), x_(x), y_(y) {
    const auto view = [](const buffer_t& image, Range x, Range y) -> PyramidLevel {
      return {x, y, 1, image.stride[1], ElementAt<uint8_t>(image, x.first, y.first), {}};
    };
    input_[0] = view(input, x.Input(0), y.Input(0));
    output_[0] = view(result, x.Output(0), y.Output(0));
  }

  int Run(int references, float sigma, float alpha, float beta) {
    if (const int status = remapping_.Init(references, sigma, alpha, beta)) return status;
    for (int j = 1; j <= top_; ++j) {
      if (const int status = MakeInput(j)) return status;
    }
    for (int j = remapping_level_ + 2; j <= top_; ++j) {
      if (const int status = MakeReferences(j)) return status;
    }
    for (int j = top_; j >= 0; --j) {
      if (const int status = MakeOutput(j)) return status;
      if (j < top_) input_[j + 1] = {}, references_[j + 1] = {}, output_[j + 1] = {};
    }
    return 0;
  }

 private:
  int MakeInput(int j);
  int MakeReferences(int j);
  int ComputeReferences(int j, int64_t y, uint8_t* out) const;
  int GetReferences(int j, Range rows, PyramidLevel* level) const;
  int MakeOutput(int j);
  int ComputeOutput(int j, Range rows) const;

  const int remapping_level_, top_;
  const PyramidAxis x_, y_;
  Remapping remapping_;
  std::array<PyramidLevel, kMaxPyramidLevels> input_, references_, output_;
};

int Filter::MakeInput(int j) {
  PyramidLevel& level = input_[j];
  if (const int status = level.Allocate("gaussian_input_pyramid" + std::to_string(j), x_.Input(j), y_.Input(j))) {
    return status;
  }
  return ParallelFor(level.y.first, level.y.size(), [&](int y) {
    const Range columns = Covered(level.x);
    Scratch<uint8_t> copies;
    if (const int status = copies.Allocate("gaussian_input_pyramid", 2 * columns.size())) return status;
    ReduceRows(input_[j - 1].Row(2 * y, columns, copies.get()),
               input_[j - 1].Row(2 * y + 1, columns, copies.get() + columns.size()), level.x.size(),
               level.At(level.x.first, y));
    return 0;
  });
}

int Filter::MakeReferences(int j) {
  PyramidLevel& level = references_[j];
  if (const int status = level.Allocate("precomputed_gaussian_pyramids" + std::to_string(j), x_.Input(j), y_.Input(j),
                                        remapping_.pixel_size())) {
    return status;
  }
  return ParallelFor(level.y.first, level.y.size(),
                     [&](int y) { return ComputeReferences(j, y, level.At(level.x.first, y)); });
}

// Computes a row of a level above the remapping level. The first such level reads the input and remaps it on the way.
int Filter::ComputeReferences(int j, int64_t y, uint8_t* out) const {
  const Range columns = Covered(x_.Input(j));
  const int width = x_.Input(j).size(), pixel_size = remapping_.pixel_size();
  const bool remaps = j == remapping_level_ + 1;
  PyramidLevel below;
  if (remaps) {
    below = input_[j - 1].View();
  } else if (const int status = GetReferences(j - 1, Covered({y, y}), &below)) {
    return status;
  }
  const int64_t row_size = columns.size() * below.pixel_size;
  Scratch<uint8_t> copies;
  if (const int status = copies.Allocate("precomputed_gaussian_pyramids", 2 * row_size)) return status;
  const uint8_t* const upper = below.Row(2 * y, columns, copies.get());
  const uint8_t* const lower = below.Row(2 * y + 1, columns, copies.get() + row_size);

  WithPixelSize(pixel_size, [&](auto size) {
    if (remaps) {
      const uint8_t* const table = remapping_.Remapped(0);
      ReducePixels(LookedUpRow(upper, table, size), LookedUpRow(lower, table, size), width, size, out);
    } else {
      ReducePixels(StoredRow(upper, size), StoredRow(lower, size), width, size, out);
    }
  });
  return 0;
}

// Gives rows of a level above the remapping level. The first such level is the largest part of the pyramid by far. It
// is never kept: whoever needs some of its rows makes them again.
int Filter::GetReferences(int j, Range rows, PyramidLevel* level) const {
  if (j > remapping_level_ + 1) {
    *level = references_[j].View();
    return 0;
  }
  if (const int status = level->Allocate("precomputed_gaussian_pyramids" + std::to_string(j), x_.Input(j),
                                         Clamp(rows, y_.Input(j)), remapping_.pixel_size())) {
    return status;
  }
  for (int64_t y = level->y.first; y <= level->y.last; ++y) {
    if (const int status = ComputeReferences(j, y, level->At(level->x.first, y))) return status;
  }
  return 0;
}

int Filter::MakeOutput(int j) {
  PyramidLevel& level = output_[j];
  if (j > 0) {
    if (const int status = level.Allocate("gaussian_output_pyramid" + std::to_string(j), x_.Output(j), y_.Output(j))) {
      return status;
    }
  }
  // Bands, because neighbours have use for the same rows of the references.
  constexpr int kBandHeight = 32;
  return ParallelFor(0, (level.y.size() + kBandHeight - 1) / kBandHeight, [&](int band) {
    const int64_t first = level.y.first + int64_t{band} * kBandHeight;
    return ComputeOutput(j, {first, std::min(first + kBandHeight - 1, level.y.last)});
  });
}

int Filter::ComputeOutput(int j, Range rows) const {
  PyramidLevel references, references_above;
  if (j > remapping_level_) {
    if (const int status = GetReferences(j, rows, &references)) return status;
  }
  if (j >= remapping_level_ && j < top_) {
    if (const int status = GetReferences(j + 1, Surrounding(rows), &references_above)) return status;
  }
  const Range columns = x_.Output(j), columns_above = Surrounding(columns);
  const int width = columns.size(), width_above = columns_above.size();
  Scratch<uint8_t> copy, narrow, enlarged;
  if (const int status = copy.Allocate("gaussian_output_pyramid", width)) return status;
  if (const int status = narrow.Allocate("gaussian_output_pyramid", width_above)) return status;
  if (const int status = enlarged.Allocate("gaussian_output_pyramid", columns_above.size() * remapping_.pixel_size())) {
    return status;
  }

  WithPixelSize(remapping_.pixel_size(), [&](auto size) {
    const auto remapped = [=, this](const uint8_t* row) { return LookedUpRow(row, remapping_.Remapped(0), size); };
    const auto stored = [=](const uint8_t* row) { return StoredRow(row, size); };
    for (int64_t y = rows.first; y <= rows.last; ++y) {
      const uint8_t* const input = input_[j].Row(y, columns, copy.get());
      uint8_t* const out = output_[j].At(columns.first, y);
      if (j == top_) {
        if (j == remapping_level_) {
          ComputeTop(input, remapping_, remapped(input), width, out);
        } else {
          ComputeTop(input, remapping_, stored(references.At(columns.first, y)), width, out);
        }
        continue;
      }

      EnlargeRow(output_[j + 1], y, columns, narrow.get(), out);
      const auto add_detail = [&](const auto& row, const PyramidLevel& above, const auto& row_above) {
        EnlargePixels(row_above(above.At(columns_above.first, y >> 1)),
                      row_above(above.At(columns_above.first, Beside(y))), width_above, size, enlarged.get());
        AddDetail(input, remapping_, row, enlarged.get() + size, size, columns.first & 1, width, out);
      };
      if (j > remapping_level_) {
        add_detail(stored(references.At(columns.first, y)), references_above, stored);
      } else if (j == remapping_level_) {
        add_detail(remapped(input), references_above, stored);
      } else if (j == remapping_level_ - 1) {
        add_detail(LookedUpRow(input, remapping_.Unchanged(0), size), input_[j + 1], remapped);
      } else {
        EnlargeRow(input_[j + 1], y, columns, narrow.get(), enlarged.get());
        AddInputDetail(input, enlarged.get(), width, out);
      }
    }
  });
  return 0;
}

int Run(int remapping_level, int levels, buffer_t* input, int width, int height, int references, float sigma,
        float alpha, float beta, buffer_t* result) {
  if (const int status = CheckNotNull({{"input", input}, {"result", result}})) return status;

  const PyramidAxis x(width, RangeOf(*result, 0), levels), y(height, RangeOf(*result, 1), levels);
  if (const auto status = CheckArguments(
          {{BufferArgument::kInput, "input", input, kUint8, {x.Input(0), y.Input(0)}, {Stride(0, 1)}},
           {BufferArgument::kOutput, "result", result, kUint8, {x.Output(0), y.Output(0)}, {Stride(0, 1)}}},
          {{"num_precomputed_pyramids", references, 2, 130}})) {
    return *status;
  }
  return Filter(remapping_level, levels, x, y, *input, *result).Run(references, sigma, alpha, beta);
}

template <int kRemappingLevel, int kLevels>
int Variant(buffer_t* input, int width, int height, int num_precomputed_pyramids, float sigma, float alpha, float beta,
            buffer_t* result) {
  return Run(kRemappingLevel, kLevels, input, width, height, num_precomputed_pyramids, sigma, alpha, beta, result);
}

// By the number of levels and the remapping level.
constexpr LocalLaplacians kVariants[kMaxPyramidLevels][6] = {
    {Variant<0, 1>},
    {Variant<0, 2>},
    {Variant<0, 3>},
    {Variant<0, 4>},
    {Variant<0, 5>},
    {Variant<0, 6>, Variant<1, 6>},
    {Variant<0, 7>, Variant<1, 7>, Variant<2, 7>},
    {Variant<0, 8>, Variant<1, 8>, Variant<2, 8>, Variant<3, 8>},
    {Variant<0, 9>, Variant<1, 9>, Variant<2, 9>, Variant<3, 9>, Variant<4, 9>},
    {Variant<0, 10>, Variant<1, 10>, Variant<2, 10>, Variant<3, 10>, Variant<4, 10>, Variant<5, 10>},
};

}  // namespace
}  // namespace local_contrast

LocalLaplacians FindLocalLaplacians(int remapping_level, int num_pyramid_levels) {
  using namespace local_contrast;
  const bool listed = num_pyramid_levels >= 1 && num_pyramid_levels <= kMaxPyramidLevels && remapping_level >= 0 &&
                      remapping_level <= 5;
  return listed ? kVariants[num_pyramid_levels - 1][remapping_level] : nullptr;
}
