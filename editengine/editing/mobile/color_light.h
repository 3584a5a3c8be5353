#pragma once

#include <stdint.h>

#include <vector>

#include "util/buffer.h"

namespace lumora_editing_mobile {

// One or more histograms of 256 bins, a row each, all 0 at first, and the view of them that pipelines take.
class HistogramBuffer {
 public:
  explicit HistogramBuffer(int rows = 1) : bins_(256 * rows), view_(MakeBuffer(bins_.data(), {256, rows}, {0, 1})) {}
  // A moved vector keeps its memory, so the view stays right.
  HistogramBuffer(HistogramBuffer&&) = default;
  HistogramBuffer& operator=(HistogramBuffer&&) = default;

  const int32_t* row(int number) const { return &bins_[256 * number]; }
  buffer_t* buffer() { return &view_; }

 private:
  std::vector<int32_t> bins_;
  buffer_t view_;
};

struct ColorLightHistograms {
  HistogramBuffer luma_chroma{3};  // Y, Cb, Cr
  HistogramBuffer saturation;
  HistogramBuffer shadow_saturation;  // of the dark pixels; the others count as grey
};

// Counts the pixels of a YCbCr image. False when a pipeline fails, which is logged; the histograms are then unchanged.
bool ComputeColorLightHistograms(const buffer_t& ycbcr, ColorLightHistograms* histograms);

}  // namespace lumora_editing_mobile
