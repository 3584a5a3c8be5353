#include "editing/filters/local_contrast/pyramid.h"

namespace local_contrast {

int PyramidLevel::Allocate(const std::string& name, Range columns, Range rows, int bytes_per_pixel) {
  x = columns;
  y = rows;
  pixel_size = bytes_per_pixel;
  row_size = x.size() * pixel_size;
  const int status = memory.Allocate(name.c_str(), y.size() * row_size);
  pixels = memory.get();
  return status;
}

const uint8_t* PyramidLevel::Row(int64_t row, Range columns, uint8_t* copy) const {
  row = std::clamp(row, y.first, y.last);
  if (columns.first >= x.first && columns.last <= x.last) return At(columns.first, row);
  uint8_t* out = copy;
  for (int64_t column = columns.first; column <= columns.last;) {
    const int64_t nearest = std::clamp(column, x.first, x.last);
    const int64_t count = column == nearest ? std::min(columns.last, x.last) - column + 1 : 1;
    out = std::copy_n(At(nearest, row), count * pixel_size, out);
    column += count;
  }
  return copy;
}

PyramidAxis::PyramidAxis(int size, Range result, int levels) {
  output_[0] = result;
  for (int j = 1; j < levels; ++j) output_[j] = Surrounding(output_[j - 1]);

  Range needed = output_[levels - 1];
  for (int j = levels - 1; j > 0; --j) {
    // From one pixel beyond the image on, all are the same.
    const int64_t end = (int64_t{size} + (1 << j) - 1) >> j;
    input_[j] = Hull(Clamp(needed, {-1, end}), output_[j]);
    needed = Hull(Covered(needed), output_[j - 1]);
  }
  input_[0] = Clamp(needed, {0, std::max(size, 1) - 1});
}

void ReduceRows(const uint8_t* upper, const uint8_t* lower, int width, uint8_t* __restrict reduced) {
  for (int i = 0; i < width; ++i) {
    reduced[i] = Reduce(Reduce(upper[2 * i], lower[2 * i]), Reduce(upper[2 * i + 1], lower[2 * i + 1]));
  }
}

void EnlargeRow(const PyramidLevel& above, int64_t row, Range columns, uint8_t* __restrict scratch,
                uint8_t* __restrict enlarged) {
  const Range surrounding = Surrounding(columns);
  const uint8_t* const covering = above.At(surrounding.first, row >> 1);
  const uint8_t* const beside = above.At(surrounding.first, Beside(row));
  const int count = surrounding.size();
  for (int i = 0; i < count; ++i) scratch[i] = Enlarge(covering[i], beside[i]);

  // Then pairs of an even and an odd column: what covers them lies between what is beside them.
  const uint8_t* pixel = scratch + 1;
  int width = columns.size();
  if (columns.first & 1) {
    *enlarged++ = Enlarge(pixel[0], pixel[1]);
    ++pixel;
    --width;
  }
  for (int i = 0; i < width / 2; ++i) {
    enlarged[2 * i] = Enlarge(pixel[i], pixel[i - 1]);
    enlarged[2 * i + 1] = Enlarge(pixel[i], pixel[i + 1]);
  }
  if (width & 1) enlarged[width - 1] = Enlarge(pixel[width / 2], pixel[width / 2 - 1]);
}

}  // namespace local_contrast
