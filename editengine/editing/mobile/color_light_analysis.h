#pragma once

namespace lumora_editing_mobile {

// The colour and light statistics of one photo. Luma and saturation are from 0 to 1.
struct ColorLightAnalysis {
  bool valid = false;  // whether the rest has been computed

  // Luma percentiles: the levels below which 0.1, 25, 50, 75 and 99.9 percent of the photo lie.
  float black_point = 0;
  float luma_p25 = 0.25f;
  float luma_median = 0.5f;
  float luma_p75 = 0.75f;
  float white_point = 1;
  float share_below_mid = 0;  // of the photo, in the darker half of the levels
  // The largest counts of one level, among the shadows and among the highlights, as shares of the largest of all.
  float shadow_peak = 0;
  float highlight_peak = 0.3f;

  // Saturation: the levels below which 95 and 99.9 percent lie; then the same when only dark pixels have a saturation.
  float saturation_p95 = 0;
  float saturation_p999 = 0.3f;
  float shadow_saturation_p95 = 0.3f;
  float shadow_saturation_p999 = 0.3f;

  // Stretch the luma from black point to white point over the whole range.
  float luma_scale = 1;
  float luma_offset = 0;
  float light_damping = 1;  // from 1 down to 0.3 for a photo that needs much light
};

}  // namespace lumora_editing_mobile
