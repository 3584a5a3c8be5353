#pragma once

#include <math.h>

#include <algorithm>

// The colour and light correction of one colour. Tables of it are made for photos, and the automatic slider values try
// it on the skin of faces.
namespace lumora_editing_filters {

// Channels from 0 to 1; results may lie outside.
struct Rgb {
  float r, g, b;
};

struct Chroma {
  float cb, cr;
  float Amount() const { return sqrtf(cb * cb + cr * cr); }
};

inline float LumaOf(const Rgb& color) { return 0.212671f * color.r + 0.71516f * color.g + 0.072169f * color.b; }

inline Chroma ChromaOf(const Rgb& color) {
  return {-0.114572f * color.r - 0.385428f * color.g + 0.5f * color.b,
          0.5f * color.r - 0.454153f * color.g - 0.045847f * color.b};
}

inline Rgb MakeRgb(float luma, const Chroma& chroma) {
  return {luma + 1.5748f * chroma.cr, luma - 0.1873243f * chroma.cb - 0.4681243f * chroma.cr,
          luma + 1.8556f * chroma.cb};
}

// What the tone curve does to colours of one luma.
struct TonePoint {
  float final_lift;        // added to each channel
  float final_gain;        // multiplies each channel before that
  float shadows_level;     // added to the luma
  float highlights_level;  // multiplies the luma before that
};

struct ColorCorrection {
  // First every channel is stretched: black and white become initial_lift and initial_lift + initial_gain.
  float initial_lift = 0;
  float initial_gain = 1;
  float saturation = 1;  // 0 makes the picture grey
};

// How much the chroma of a colour grows. More saturation spares colours that are almost grey or already strong, and
// skin.
inline float ChromaGain(float saturation, const Chroma& chroma) {
  if (saturation <= 1) return saturation;
  const float amount = chroma.Amount();
  const float share = amount < 0.04f ? 0 : (1 - 2 * amount) * std::min(15 * amount - 0.59999996f, 1.0f);
  const float gain = 1 + (saturation - 1) * share;

  constexpr float kSkinHue = 2;
  float hue = atan2f(chroma.cr, chroma.cb);
  if (hue < 0) hue += 6.2831855f;
  const float distance = fabsf(hue - kSkinHue);
  if (distance >= 0.5f || amount <= 0.005f || amount >= 0.3f) return gain;
  const float away_from_skin = std::clamp(8 * distance - 3, 0.0f, 1.0f);
  return (1 - away_from_skin) * std::clamp(gain, 0.0f, 1.3f) + away_from_skin * gain;
}

// `tone_at` gives the TonePoint for a luma from 0 to 1.
template <class ToneCurve>
Rgb CorrectColor(const Rgb& color, const ColorCorrection& correction, const ToneCurve& tone_at) {
  const auto stretch = [&](float level) { return correction.initial_lift + correction.initial_gain * level; };
  const TonePoint tone = tone_at(std::clamp(stretch(LumaOf(color)), 0.0f, 1.0f));
  const Rgb stretched = {stretch(color.r), stretch(color.g), stretch(color.b)};
  const float luma = LumaOf(stretched) * tone.highlights_level + tone.shadows_level;
  const float chroma_gain = ChromaGain(correction.saturation, ChromaOf(color));
  const Chroma chroma = ChromaOf(stretched);
  const Rgb result = MakeRgb(luma, {chroma_gain * chroma.cb, chroma_gain * chroma.cr});
  const auto finish = [&](float level) { return level * tone.final_gain + tone.final_lift; };
  return {finish(result.r), finish(result.g), finish(result.b)};
}

}  // namespace lumora_editing_filters
