#include "editing/filters/local_contrast/local_laplacians_pop.h"

#include <math.h>

#include "base/log_message.h"
#include "base/saturating_int.h"
#include "editing/filters/local_contrast/local_laplacians.h"

int extern_local_laplacians(buffer_t* input, int width, int height, int num_precomputed_pyramids, float sigma,
                            float alpha, float beta, int remapping_offset_from_top, buffer_t* result) {
  CHECK(remapping_offset_from_top >= 4);
  CHECK(remapping_offset_from_top <= 9);
  // So many levels that the top one has about 8 to 16 rows and columns.
  constexpr float kLog2OfE = 1.44269502f;
  const float log_of_side = log(sqrt(int64_t{width} * height));
  const int levels = std::clamp(SaturatingInt(round(log_of_side * kLog2OfE - 2.5f)), 1, 10);
  const int remapping_level = std::max(levels - remapping_offset_from_top - 1, 0);
  return FindLocalLaplacians(remapping_level, levels)(input, width, height, num_precomputed_pyramids, sigma, alpha,
                                                      beta, result);
}
