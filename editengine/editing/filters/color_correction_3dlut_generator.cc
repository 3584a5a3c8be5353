#include "editing/filters/color_correction_3dlut_generator.h"

#include "base/saturating_int.h"
#include "editing/filters/color_correction.h"
#include "util/pipeline.h"

namespace {

using lumora_editing_filters::ColorCorrection;
using lumora_editing_filters::CorrectColor;
using lumora_editing_filters::LumaOf;
using lumora_editing_filters::Rgb;
using lumora_editing_filters::TonePoint;

// A curve by luma, with 256 points.
class Curve {
 public:
  explicit Curve(const buffer_t& table) : points_(ElementAt<float>(table, 0, table.min[1], table.min[2])) {}

  float At(float luma) const {
    const float position = luma * 255;
    const int left = SaturatingInt<uint8_t>(position);
    const float fraction = position - left;
    return (1 - fraction) * points_[left] + fraction * points_[std::min(left + 1, 255)];
  }

 private:
  const float* points_;
};

// The channels of a corrected colour as levels. One outside 0 to 1 draws the colour toward its luma, the more so the
// brighter it is.
void StoreColor(const Rgb& color, uint8_t* out, int stride) {
  const float luma = LumaOf(color);
  float pull = -1;
  for (const float level : {color.r, color.g, color.b}) {
    if (level < 0) pull = std::max(pull, -level / (luma - level));
    if (level > 1) pull = std::max(pull, (1 - level) / (luma - level));
  }
  const float brightness = std::clamp(1.4f * luma, 0.0f, 1.0f);
  for (const float level : {color.r, color.g, color.b}) {
    float pulled = level;
    if (pull > 0) pulled = luma > 1 ? 1 : luma < 0 ? 0 : level + (luma - level) * pull;
    const float blended = level * (1 - brightness) + pulled * brightness;
    *out = luma >= 1 ? 255 : SaturatingInt<uint8_t>(std::clamp(blended, 0.0f, 1.0f) * 255);
    out += stride;
  }
}

// The levels for which the grid points of an axis stand.
float GridLevel(int64_t index) { return std::min<int64_t>(16 * index, 255) / 255.0f; }

}  // namespace

int color_correction_3dlut_generator(float initial_lift, float initial_gain, float saturation, buffer_t* lut_final_lift,
                                     buffer_t* lut_final_gain, buffer_t* lut_shadows_level,
                                     buffer_t* lut_highlights_level, buffer_t* correct) {
  if (const int status = CheckNotNull({{"lut_final_lift", lut_final_lift},
                                       {"lut_final_gain", lut_final_gain},
                                       {"lut_shadows_level", lut_shadows_level},
                                       {"lut_highlights_level", lut_highlights_level},
                                       {"correct", correct}})) {
    return status;
  }

  const Range x = RangeOf(*correct, 0), y = RangeOf(*correct, 1);
  const auto curve = [](const char* name, buffer_t* table) -> BufferArgument {
    return {BufferArgument::kInput, name, table, kFloat32, {{0, 255}}, {Stride(0, 1)}};
  };
  if (const auto status =
          CheckArguments({{BufferArgument::kOutput, "correct", correct, kUint8, {x, y, {0, 2}}, {Stride(0, 3)}},
                          curve("lut_final_lift", lut_final_lift),
                          curve("lut_final_gain", lut_final_gain),
                          curve("lut_shadows_level", lut_shadows_level),
                          curve("lut_highlights_level", lut_highlights_level)})) {
    return *status;
  }

  const Curve final_lift(*lut_final_lift), final_gain(*lut_final_gain), shadows_level(*lut_shadows_level),
      highlights_level(*lut_highlights_level);
  const auto tone_at = [&](float luma) -> TonePoint {
    return {final_lift.At(luma), final_gain.At(luma), shadows_level.At(luma), highlights_level.At(luma)};
  };
  const ColorCorrection correction = {initial_lift, initial_gain, saturation};
  return ParallelFor(correct->min[1], correct->extent[1], [&](int row) {
    for (int64_t column = x.first; column <= x.last; ++column) {
      const Rgb color = {GridLevel(column), GridLevel(row % 17), GridLevel(row / 17)};
      StoreColor(CorrectColor(color, correction, tone_at), ElementAt<uint8_t>(*correct, column, row),
                 correct->stride[2]);
    }
  });
}
