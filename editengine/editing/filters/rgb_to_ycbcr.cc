#include "editing/filters/rgb_to_ycbcr.h"

#include "editing/filters/rgb_row.h"
#include "editing/filters/ycbcr.h"
#include "util/pipeline.h"

namespace {

void ConvertRow(RgbRow in, int width, RgbRow out) {
#pragma GCC ivdep  // too many rows for the compiler to compare their addresses
  for (int x = 0; x < width; ++x) {
    const YCbCr color = ToYCbCr(in.r[x], in.g[x], in.b[x]);
    out.r[x] = color.y;
    out.g[x] = color.cb;
    out.b[x] = color.cr;
  }
}

}  // namespace

int rgb_to_ycbcr(buffer_t* input, buffer_t* f1) {
  if (const int status = CheckNotNull({{"input", input}, {"f1", f1}})) return status;

  const Range x = RangeOf(*f1, 0), y = RangeOf(*f1, 1), channels = {0, 2};
  if (const auto status = CheckArguments(
          {{BufferArgument::kOutput, "f1", f1, kUint8, {x, y, channels}, {Stride(0, 1)}, {{"c", 2, channels}}},
           {BufferArgument::kInput, "input", input, kUint8, {x, y, channels}, {Stride(0, 1)}}})) {
    return *status;
  }
  return ParallelFor(f1->min[1], f1->extent[1], [&](int row) {
    ConvertRow(RgbRow(*input, x.first, row), f1->extent[0], RgbRow(*f1, x.first, row));
  });
}
