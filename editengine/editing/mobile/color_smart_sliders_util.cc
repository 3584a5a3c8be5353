/*
 * Condenses histograms of a photo into statistics and derives from them what the light and colour
 * sliders do and where they should stand. Each histogram is smoothed and read as percentiles and
 * peaks; the statistics then set black and white levels, a tone curve and a saturation for given
 * slider positions. GetColorLightParams is the one place where positions become parameters, shared
 * by the table for photos and the path for single colours. The automatic values start from the
 * same statistics, and the adjustment for faces searches by running a skin colour through that
 * path again and again.
 */
#include "editing/mobile/color_smart_sliders_util.h"

#include <math.h>
#include <stdint.h>

#include <algorithm>
#include <numeric>

#include "base/log_message.h"
#include "base/saturating_int.h"
#include "editing/filters/color_histograms.h"
#include "editing/mobile/fail.h"

namespace lumora_editing_mobile {

using lumora_editing_core::CompactFaceParams;
using lumora_editing_filters::ChromaOf;
using lumora_editing_filters::CorrectColor;
using lumora_editing_filters::LumaOf;
using lumora_editing_filters::MakeRgb;
using lumora_editing_filters::Rgb;
using lumora_editing_filters::TonePoint;

namespace {

constexpr int kBins = 256;
constexpr float kBinWidth = 1 / 255.0f;

bool CheckValid(const ColorLightAnalysis& analysis, const char* function) {
  if (!analysis.valid) LOG(ERROR) << function << " called on invalid data";
  return analysis.valid;
}

// A histogram, smoothed. Its largest count was 1 before that.
class Profile {
 public:
  explicit Profile(const int32_t* histogram);

  // The constructor leaves the shares at 0 when there are no counts; otherwise the last share is
  // 1.
  bool IsEmpty() const { return shares_.back() == 0; }
  // The first level up to which more than this share of the photo lies.
  float LevelAbove(float share, float otherwise) const {
    // kBins means that no share was large enough, as in an empty profile, and selects the fallback
    // of the caller.
    const int bin = BinAbove(share);
    return bin == kBins ? otherwise : bin / (kBins - 1.0f);
  }
  int BinAbove(float share) const {
    return std::find_if(shares_.begin(), shares_.end(), [=](float s) { return s > share; }) - shares_.begin();
  }
  // The share up to and with a bin (cumulative histogram).
  float ShareUpTo(int bin) const { return shares_[bin]; }
  // The largest smoothed count in [first, end), relative to the largest raw count, or 0 for an
  // empty range.
  float Peak(int first, int end) const {
    return first < end ? *std::max_element(&counts_[first], counts_.data() + end) : 0;
  }

 private:
  std::array<float, kBins> counts_, shares_{};
};

Profile::Profile(const int32_t* histogram) {
  std::copy_n(histogram, kBins, counts_.begin());
  const float peak = *std::max_element(counts_.begin(), counts_.end());
  // Without counts the divisions below would be by 0, so the shares keep their zeros.
  if (peak <= 0) return;
  for (float& count : counts_) count /= peak;
  // In place, so that each bin takes in what its left neighbour has just become.
  auto& p = counts_;
  for (int pass = 0; pass < 4; ++pass) {
    p[0] = (p[0] + p[1]) * 0.5f;
    for (int i = 1; i < kBins - 1; ++i) p[i] = (p[i] + p[i - 1] + p[i + 1]) * 0.3333f;
    p[kBins - 1] = (p[kBins - 1] + p[kBins - 2]) * 0.5f;
  }
  std::partial_sum(counts_.begin(), counts_.end(), shares_.begin());
  // Smoothing changes the total, above all at the two ends, so the shares are taken of the new sum
  // and not of the number of pixels.
  const float sum = shares_.back();
  for (float& share : shares_) share /= sum;
}

// How far the darkest tones are from black and the lightest from white.
constexpr float kMaxGap = 0.24f;
// The cap limits how far the sliders stretch a photo: a black point of 0.3 counts as 0.24.
float BlackGap(const ColorLightAnalysis& analysis) { return std::min(analysis.black_point, kMaxGap); }
float WhiteGap(const ColorLightAnalysis& analysis) { return std::min(1 - analysis.white_point, kMaxGap); }

// Above 0 when most tones are dark.
float Darkness(const ColorLightAnalysis& analysis) { return 1 - analysis.luma_p75 - analysis.luma_p25; }

// How much light a photo needs.
float LightScore(const ColorLightAnalysis& analysis) {
  // For a shadow and a highlight peak of 0.5, quartiles of 0.1 and 0.2, black at 0 and white at
  // 0.7 this is 0.22 + 0.28 + 0.18 + 1.24 * 0.24 = 0.9776. Only the upper end is limited, so
  // bright photos can score below 0.
  const float score = 0.44f * analysis.shadow_peak + 0.4f * Darkness(analysis) + 0.36f * analysis.highlight_peak +
                      1.24f * (WhiteGap(analysis) - BlackGap(analysis));
  return std::min(score, 1.0f);
}

// Reads the percentiles from the smoothed luma. The second argument of LevelAbove is what an empty
// histogram gives, so that even then the quartiles are those of evenly spread tones.
void ComputeLumaStats(const Profile& luma, ColorLightAnalysis* analysis) {
  analysis->black_point = luma.LevelAbove(0.001f, 0);
  analysis->luma_p25 = luma.LevelAbove(0.25f, 0.25f);
  analysis->luma_median = luma.LevelAbove(0.5f, 0.5f);
  analysis->luma_p75 = luma.LevelAbove(0.75f, 0.75f);
  analysis->white_point = luma.LevelAbove(0.999f, 1);
  analysis->share_below_mid = 1;
  // Without this return, the lookup below would find bin 256 and set the share to 0 instead of 1.
  if (luma.IsEmpty()) return;

  constexpr int kMiddle = kBins / 2;
  // When 99.9% of the photo is darker than the middle, the share stays at 1.
  if (luma.BinAbove(0.999f) >= kMiddle) analysis->share_below_mid = luma.ShareUpTo(kMiddle);
  const int black_bin = luma.BinAbove(0.001f);
  // Looks at the 38 bins from the black point on, for example 124 to 161. The limit keeps the
  // range inside the histogram when the black point is high.
  analysis->shadow_peak = luma.Peak(black_bin, std::min(black_bin + kBins * 15 / 100, kBins - 1));
  analysis->highlight_peak = luma.Peak(kBins * 8 / 10, kBins);
}

void ComputeSaturationPercentiles(const Profile& saturation, float* p999, float* p95) {
  *p999 = saturation.LevelAbove(0.999f, 0.5f);
  *p95 = saturation.LevelAbove(0.95f, 0.4f);
}

// Needs the results of ComputeLumaStats. Scale and offset map the black point to 0 and the white
// point to 1; the damping falls from 1 at a score of 0 to 0.3 at a score of 1.
void ComputeDerivedStats(ColorLightAnalysis* analysis) {
  const float range = analysis->white_point - analysis->black_point;
  analysis->luma_scale = range > 0 ? 1 / range : 1;
  analysis->luma_offset = -(analysis->black_point * analysis->luma_scale);
  const float score = LightScore(*analysis);
  analysis->light_damping = 1 - score + 0.3f * score;
}

// Rises from 0 at low to 1 at high and stays flat outside. Equal ends occur when a gap is 0, since
// the first part of the slider's way then has no length; dividing by 1 avoids 0 / 0.
float LinearStep(float x, float low, float high) {
  return std::clamp((x - low) / (high == low ? 1 : high - low), 0.0f, 1.0f);
}

float Mix(float a, float b, float share) { return (1 - share) * a + share * b; }

// The light slider first closes the gap between the tones and that end of the range to which it moves them; only then
// it bends the tone curve. `amount` is where on its way the first part ends.
struct Ramp {
  // The slope is the amount divided by the gap, so strength / slope is how much of the gap has
  // been closed so far.
  float amount, slope;
};
Ramp RampFromClip(float gap) {
  // Small gaps close at a fixed rate, larger ones by the middle of the slider: 0.1 is closed at
  // 0.3, and 0.24 at 0.5 with a slope of about 2.08. This branch also keeps a gap of 0 away from
  // the division.
  const bool is_small = 3 * gap <= 0.5f;
  return {is_small ? 3 * gap : 0.5f, is_small ? 3 : 0.5f / gap};
}

// Meanwhile it may move the tones away from the other end, too.
float OppositeStretch(float strength, const Ramp& ramp, float gap, float opposite_gap, float least) {
  // Grows with 0.6 of the progress at the first end, but passes neither the opposite gap nor the
  // larger of half the gap and `least`. At strength 0.2 with both gaps 0.1 and a slope of 3 it is
  // 0.6 * 0.2 / 3 = 0.04.
  return std::min(std::max(gap / 2, least), std::min(0.6f * (strength / ramp.slope), opposite_gap));
}

// To darken, the slider first compresses the highlights, up to here.
float EndOfCompression(const ColorLightAnalysis& analysis, float start) {
  // Takes 15% to 50% of the way that is left, more for a higher peak. A start of 0.3 and a peak of
  // 0.5 give 0.3 + 0.7 * 0.4 = 0.58.
  return start + (1 - start) * std::clamp(0.8f * analysis.highlight_peak, 0.15f, 0.5f);
}

// Expects a strength above 0. Up to `start` the white level comes down to the lightest tones, from
// there to `middle` the shadows rise, and from `middle` on the brightness gain does. Highlights
// are compressed over the whole way after `start`.
void Brighten(const ColorLightAnalysis& analysis, float strength, ColorLightParams* params) {
  const float gap = WhiteGap(analysis);
  const Ramp ramp = RampFromClip(gap);
  const float start = ramp.amount;
  const float middle = start + 0.5f * (1 - start);
  params->black_level = OppositeStretch(strength, ramp, gap, BlackGap(analysis), 0.1f);
  params->white_level = Mix(1, 1 - gap, LinearStep(strength, 0, start));
  params->tone.shadow_boost = std::clamp(1.2f * analysis.shadow_peak, 0.8f, 1.2f) * LinearStep(strength, start, middle);
  params->tone.highlight_compression = LinearStep(strength, start, 1) * analysis.highlight_peak;
  params->tone.brightness_gain = Mix(1, 1.4f, LinearStep(strength, middle, 1));
}

void Darken(const ColorLightAnalysis& analysis, float strength, ColorLightParams* params) {
  const float gap = BlackGap(analysis);
  const Ramp ramp = RampFromClip(gap);
  const float start = ramp.amount;
  const float compressed = EndOfCompression(analysis, start);
  const float middle = (compressed + 1) * 0.5f;
  const float last_part = LinearStep(strength, middle, 1);
  params->black_level = gap * LinearStep(strength, 0, start);
  params->white_level = (1 - OppositeStretch(strength, ramp, gap, WhiteGap(analysis), 0.04f)) *
                        Mix(1, 1.5f, LinearStep(strength, compressed, middle)) * Mix(1, 1.5f, last_part);
  params->tone.shadow_boost = 0.5f * last_part;
  params->tone.highlight_compression = LinearStep(strength, start, compressed);
}

// The black and white level and the tone curve.
ColorLightParams GetLumaParams(const ColorLightAnalysis& analysis, float light) {
  // Positions closer to 0 than this leave the default parameters, which change nothing.
  constexpr float kNoLight = 0.0001f;
  ColorLightParams params;
  if (light >= kNoLight) Brighten(analysis, light, &params);
  if (light <= -kNoLight) Darken(analysis, -light, &params);
  return params;
}

// A gain on all channels also saturates, which the dark colours of the photo must be able to bear.
float ToneGainShare(float shadow_saturation) { return std::clamp(1.1f - 1.4999999f * shadow_saturation, 0.0f, 0.5f); }

// Both halves meet at 1 for a slider at 0. To the right it is quadratic and so gentle at first:
// 0.5 gives 1.5 and 1 gives 3; to the left it falls evenly to grey at -1.
float SaturationFromColorStrength(float color) { return color > 0 ? 1 + 2 * color * color : 1 + color; }

// What the positions of both sliders mean for a photo.
ColorLightParams GetColorLightParams(const ColorLightAnalysis& analysis, float light, float color) {
  ColorLightParams params = GetLumaParams(analysis, light);
  params.tone.rgb_gain_share = ToneGainShare(analysis.shadow_saturation_p999);
  // Gain and lift map the black level to 0 and the white level to 1: 0.1 and 0.9 give a gain of
  // 1.25 and a lift of -0.125.
  const float range = params.white_level - params.black_level;
  params.correction.initial_gain = range > 0 ? 1 / range : 1;
  params.correction.initial_lift = -(params.black_level * params.correction.initial_gain);
  params.correction.saturation = SaturationFromColorStrength(color);
  return params;
}

// A step of brightness_gain: in full up to the middle tones, then less and less. Rounded off at its corner.
float BrightnessStep(float x) {
  // The corner is at 0.5, where the mean of the three steps at 0.4, 0.5 and 0.6 is (1 + 1 + 0.8) /
  // 3, about 0.933.
  const auto step = [](float x) { return std::clamp(2 - 2 * x, 0.0f, 1.0f); };
  return x > 0.4f && x < 0.6f ? (step(x - 0.1f) + step(x) + step(x + 0.1f)) * 0.3333f : step(x);
}

// What contrast adds to a luma: an S-curve, or the reverse of one.
float ContrastTerm(float contrast, float x) {
  // The exponent is 1 / p, so a contrast of 0 adds nothing. At a luma of 0.25 a contrast of 1 adds
  // 0.134, and one of -0.5 takes away 0.125.
  const float p = contrast + 1;
  if (p <= 0 || x <= 0) return 0;
  if (p > 1) return 1 - powf(1 - x, 1 / p) + powf(x, 1 / p) - 2 * x;
  return x > 0.5f ? 1 - 0.5f * powf(2 * (1 - x), 1 / p) - x : 0.5f * powf(2 * x, 1 / p) - x;
}

float HighlightTerm(const ToneControls& tone, float x) {
  if (tone.highlight_compression == 0 || x >= 1) return 0;
  const float exponent = std::max(4.5f + 4.5f * (tone.highlight_knee - 0.18f), 0.01f);
  const float highlights = x > 0 ? powf(x, exponent) : 0;
  const float share = Mix(1, 1 + 1.3f * tone.highlight_compression, highlights);
  // Equals (1 - share) * (1 - x), so it lowers the luma and fades out at white. With a compression
  // of 0.5 and the default knee, 0.8 has a share of about 1.238 and loses 0.048.
  return (1 - share) + share * x - x;
}

struct SkinTone {
  int pixels;  // that are skin; without any, the others are 0
  float saturation, luma;
};

SkinTone MeasureSkin(const HistogramBuffer& histogram) {
  SkinTone skin = {};
  // Row 0 of the histogram counts the skin pixels by luma, row 1 by saturation.
  for (int i = 0; i < kBins; ++i) {
    skin.luma += i * kBinWidth * histogram.row(0)[i];
    skin.pixels += histogram.row(0)[i];
  }
  if (skin.pixels > 0) skin.luma /= skin.pixels;

  // Only the most saturated third or so: the rest is in the light or in the shadow.
  const int passed_over = SaturatingInt(0.65f * skin.pixels);
  int passed = 0, counted = 0;
  for (int i = 0; i < kBins; ++i) {
    const int count = histogram.row(1)[i];
    // Whole bins are passed over, including the one that crosses the limit. Of 200 pixels 130 are
    // to be passed over: with bins of 100, 70 and 30 the first two go and only the last counts.
    if (passed <= passed_over) {
      passed += count;
    } else {
      skin.saturation += i * kBinWidth * count;
      counted += count;
    }
  }
  // When the bins passed over hold all the skin, nothing is counted and the saturation stays 0.
  if (counted > 0) skin.saturation /= counted;
  return skin;
}

// Moves a slider in small steps until what it changes reaches the target, or the slider its limit.
template <class Measure>
void Raise(float* slider, float limit, float target, const Measure& measure) {
  while (*slider <= limit && !(measure() >= target)) *slider += 0.02f;
}
// The measure must depend on the slider, or the loop runs to the limit. That is tested before each
// step, so the slider may end up to 0.02 beyond it, in Raise as well. Since the comparison is
// negated, a NaN counts as not there yet and the loop still ends.
template <class Measure>
void Lower(float* slider, float limit, float target, const Measure& measure) {
  while (*slider > limit && !(measure() <= target)) *slider -= 0.02f;
}

}  // namespace

ColorLightAnalysis AnalyzeColorLightHistograms(const ColorLightHistograms& histograms) {
  ColorLightAnalysis analysis;
  ComputeLumaStats(Profile(histograms.luma_chroma.row(0)), &analysis);
  ComputeSaturationPercentiles(Profile(histograms.saturation.row(0)), &analysis.saturation_p999,
                               &analysis.saturation_p95);
  ComputeSaturationPercentiles(Profile(histograms.shadow_saturation.row(0)), &analysis.shadow_saturation_p999,
                               &analysis.shadow_saturation_p95);
  // Must come after ComputeLumaStats, as it reads the black and white points, the quartiles and
  // the peaks.
  ComputeDerivedStats(&analysis);
  analysis.valid = true;
  return analysis;
}

TonePoint ComputeToneCurvePoint(const ToneControls& tone, float x) {
  // The exponent decides how soon the shadows end: 4.5 at the default knee, and a higher knee
  // confines them to darker tones.
  const float exponent = std::max(4.5f + 4.5f * (tone.shadow_knee - 0.18f), 0.01f) - 2 * tone.tone_bias;
  const float not_shadow = x > 0 ? 1 - powf(1 - x, exponent) : 0;
  // The boost is full at black and gone at white. With a boost of 1, a luma of 0.1 is still 62%
  // shadow and gets a gain of 0.378 + 2.3 * 0.622 = 1.81.
  float gain = not_shadow + (1 + 1.3f * tone.shadow_boost - 0.4f * tone.tone_bias) * (1 - not_shadow);
  float lift = 0;
  if (x > 0) {
    if (tone.gamma > 0) lift = powf(x, 1 / tone.gamma) - x;
    if (tone.brightness_gain > 1) gain *= Mix(1, tone.brightness_gain, BrightnessStep(x));
  }
  lift += HighlightTerm(tone, x) + ContrastTerm(tone.contrast, x);
  // Splits the gain between its two outputs, whose sum stays 1 + gain: a share of 0 puts it all
  // into highlights_level, a share of 1 all into final_gain.
  const float share = tone.rgb_gain_share + 0.5f * tone.tone_bias;
  return {.final_lift = lift,
          .final_gain = Mix(1, gain, share),
          .shadows_level = 0,
          .highlights_level = Mix(gain, 1, share)};
}

bool PreComputeStandard(const ColorLightAnalysis& analysis, float light, float color, ColorLightLutParams* params) {
  if (!CheckValid(analysis, "PreComputeStandard()")) return false;
  // Assigns only the base part; the loop then fills the four tables from the tone just stored
  // there, so this has to come first.
  static_cast<ColorLightParams&>(*params) = GetColorLightParams(analysis, light, color);
  for (int i = 0; i < kBins; ++i) {
    const TonePoint point = ComputeToneCurvePoint(params->tone, i * kBinWidth);
    params->lut_final_lift[i] = point.final_lift;
    params->lut_final_gain[i] = point.final_gain;
    params->lut_shadows_level[i] = point.shadows_level;
    params->lut_highlights_level[i] = point.highlights_level;
  }
  return true;
}

bool GetAutofixValueForLight(const ColorLightAnalysis& analysis, float* light) {
  if (!CheckValid(analysis, "GetAutofixValueForLight()")) return false;
  *light = LightScore(analysis);
  // Only a bright photo without dark tones becomes darker.
  if (WhiteGap(analysis) - BlackGap(analysis) < -0.1f && Darkness(analysis) < -0.1f) {
    // The black gap is above 0.1 here, so the ramp ends beyond 0.3 and the result lies between
    // -0.33 and -0.3.
    const float start = RampFromClip(BlackGap(analysis)).amount;
    *light = std::max(-Mix(start, EndOfCompression(analysis, start), analysis.highlight_peak), -0.33f);
  }
  return true;
}

// Offers less colour the more saturated the photo is already, and none from a p95 of 0.45 or a
// p999 of 0.65 on. A p95 of 0.3 and a p999 of 0.55 give 0.1607 * 0.5 = 0.080.
bool GetAutofixValueForColor(const ColorLightAnalysis& analysis, float* color) {
  if (!CheckValid(analysis, "GetAutofixValueForColor()")) return false;
  *color = std::clamp(0.48214287f - 1.0714285f * analysis.saturation_p95, 0.0f, 0.375f) *
           std::clamp(3.2500002f - 5.0000005f * analysis.saturation_p999, 0.0f, 1.0f);
  return true;
}

// The analysis is only checked for being valid; the value follows from the light alone. A light of
// 0.4 gives 0.24, while weak light ends at 0.225 and strong light at 0.5.
bool GetAutofixValueForPop(const ColorLightAnalysis& analysis, float light, float* pop) {
  if (!CheckValid(analysis, "GetAutofixValueForPop()")) return false;
  *pop = std::clamp(0.6f * fabsf(light), 0.225f, 0.5f);
  return true;
}

bool ComputeSkinToneStats(const buffer_t& ycbcr, const CompactFaceList& faces, float* skin_saturation,
                          float* skin_luma) {
  // The filter wants a non-const pointer, which the const parameter cannot give.
  buffer_t image = ycbcr;
  SkinTone sum = {};
  int measured = 0;
  for (const CompactFaceParams& face : faces) {
    // Stored faces may have any corners. These are still outside every image, and their distance fits an int.
    const auto limit = [](int corner) { return std::clamp(corner, -1'000'000'000, 1'000'000'000); };
    const auto& box = face.has_bounding_box() ? face.bounding_box() : face.detection_box();
    const int x = limit(box.first_point().x()), width = limit(box.second_point().x()) - x;
    const int y = limit(box.first_point().y()), height = limit(box.second_point().y()) - y;
    if (width <= 0 || height <= 0) continue;
    HistogramBuffer histogram(2);
    // One failure ends the whole measurement, and since the results are written only at the end,
    // they stay as they were.
    if (skin_tone_histogram(&image, x, y, width, height, histogram.buffer()) != 0) {
      return Fail("skin_tone_histogram failed");
    }
    const SkinTone skin = MeasureSkin(histogram);
    if (skin.pixels == 0) continue;  // in a black and white photo for one
    // Each face with skin weighs the same, however many pixels it has.
    ++measured;
    sum.saturation += skin.saturation;
    sum.luma += skin.luma;
  }
  if (measured == 0) return false;
  *skin_saturation = sum.saturation / measured;
  *skin_luma = sum.luma / measured;
  return true;
}

bool ProcessColorCustomMatrixStandard(const ColorLightAnalysis& analysis, float light, float color, const Rgb& input,
                                      Rgb* output) {
  if (!CheckValid(analysis, "ProcessColorCustomMatrixStandard")) return false;
  // Evaluates the curve at the exact luma instead of at one of the 256 entries that
  // PreComputeStandard tabulates, but with the same parameters.
  const ColorLightParams params = GetColorLightParams(analysis, light, color);
  *output =
      CorrectColor(input, params.correction, [&](float luma) { return ComputeToneCurvePoint(params.tone, luma); });
  return true;
}

bool GetAdjustedAutoFixValueWithFaceInfo(const ColorLightAnalysis& analysis, float skin_saturation, float skin_luma,
                                         float* light, float* color) {
  if (!CheckValid(analysis, "GetAdjustedAutoFixValueWithFaceInfo")) return false;
  // As if skin were pure red.
  const Rgb skin = MakeRgb(skin_luma, {.cb = 0, .cr = 0.5f * skin_saturation});
  // Reads both sliders through their pointers on each call, so the loops below see the effect of
  // their last step. The return value can be ignored because the analysis was checked above.
  const auto processed = [&] {
    Rgb result;
    ProcessColorCustomMatrixStandard(analysis, *light, *color, skin, &result);
    return result;
  };
  const auto processed_face_luma = [&] { return LumaOf(processed()); };
  const auto processed_face_saturation = [&] { return 2 * ChromaOf(processed()).Amount(); };

  constexpr float kDarkest = 0.38f, kBrightest = 0.5f, kPalest = 0.12f, kReddest = 0.26f;
  // The direction is chosen once, so the slider cannot swing back and forth. Skin already in range
  // takes the second branch, where Lower stops before its first step. Light moves at most about
  // 0.5 from where it started.
  if (processed_face_luma() < kDarkest) {
    Raise(light, std::min(*light + 0.5f, 1.0f), kDarkest, processed_face_luma);
  } else {
    Lower(light, std::max(*light - 0.5f, -0.2f), kBrightest, processed_face_luma);
  }
  // Comes after the light, whose final position already affects the saturation measured here.
  if (processed_face_saturation() < kPalest) {
    Raise(color, 0.3f, kPalest, processed_face_saturation);
  } else {
    Lower(color, -0.02f, kReddest, processed_face_saturation);
  }
  return true;
}

}  // namespace lumora_editing_mobile
