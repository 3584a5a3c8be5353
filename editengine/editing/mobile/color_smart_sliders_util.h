#pragma once

#include <array>

#include "editing/filters/color_correction.h"
#include "editing/mobile/color_light.h"
#include "editing/mobile/color_light_analysis.h"
#include "editing/mobile/face_util.h"
#include "util/buffer.h"

// Sliders that adapt to the photo: its statistics, the tone curve that a slider position gives for them, and the
// positions that suit it best. Plain functions for any thread. Those that return a bool log why they fail and then
// leave their results unchanged; all refuse an analysis that is not valid.
namespace lumora_editing_mobile {

ColorLightAnalysis AnalyzeColorLightHistograms(const ColorLightHistograms& histograms);

// The tone curve: how light and contrast change with the luma.
struct ToneControls {
  float shadow_boost = 0;  // lifts the shadows, up to a luma that the knee sets
  float shadow_knee = 0.18f;
  float gamma = 1;
  float highlight_compression = 0;  // lowers the highlights, from a luma on that the knee sets
  float highlight_knee = 0.18f;
  float brightness_gain = 1;
  float contrast = 0;
  float tone_bias = 0;
  float rgb_gain_share = 0;  // the share of the curve that multiplies the channels instead of the luma
};

// The curve at a luma from 0 to 1.
lumora_editing_filters::TonePoint ComputeToneCurvePoint(const ToneControls& tone, float luma);

// What a slider position means for one photo.
struct ColorLightParams {
  // The luma that becomes black and white.
  float black_level = 0;
  float white_level = 1;
  ToneControls tone;
  lumora_editing_filters::ColorCorrection correction;  // the same levels as a stretch, and the saturation
};

// The same with the tone curve as tables by luma, from which a colour table is made.
struct ColorLightLutParams : ColorLightParams {
  using Table = std::array<float, 256>;
  Table lut_final_lift{}, lut_final_gain{}, lut_shadows_level{}, lut_highlights_level{};
};

// Light and color are the positions of the sliders, from -1 to 1.
bool PreComputeStandard(const ColorLightAnalysis& analysis, float light, float color, ColorLightLutParams* params);

// The automatic slider values. That for pop follows from the light that was finally chosen.
bool GetAutofixValueForLight(const ColorLightAnalysis& analysis, float* light);
bool GetAutofixValueForColor(const ColorLightAnalysis& analysis, float* color);
bool GetAutofixValueForPop(const ColorLightAnalysis& analysis, float light, float* pop);

// The mean saturation and luma of the skin of all faces, whose boxes count in pixels of the YCbCr image. False also
// when no face shows any skin.
bool ComputeSkinToneStats(const buffer_t& ycbcr, const CompactFaceList& faces, float* skin_saturation,
                          float* skin_luma);

// Moves light and colour until skin like that comes out neither too dark nor too bright, too pale nor too red.
bool GetAdjustedAutoFixValueWithFaceInfo(const ColorLightAnalysis& analysis, float skin_saturation, float skin_luma,
                                         float* light, float* color);

// What a colour becomes under these slider values.
bool ProcessColorCustomMatrixStandard(const ColorLightAnalysis& analysis, float light, float color,
                                      const lumora_editing_filters::Rgb& input, lumora_editing_filters::Rgb* output);

}  // namespace lumora_editing_mobile
