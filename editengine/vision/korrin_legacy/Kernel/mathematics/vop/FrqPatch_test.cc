#include "mathematics/vop/FrqPatch.h"

#include <gtest/gtest.h>

#include <numeric>

TEST(FrqPatch, FadesToItsMeanAndIsNormalized) {
  eim_FloatImage patch(32, 32);
  std::iota(patch.begin(), patch.end(), 0.0f);
  const eim_FloatImage original = patch;
  vfr_windowPatch(patch);
  const float mean = 1023 / 2.0f;
  for (int32 i = 0; i < 32; ++i) {
    // The distance from the middle at which half of the difference to the mean is left is 12 pixels.
    const float expected = 1 / (1 + std::exp((std::abs(i - 16) - 12) * 0.5f));
    EXPECT_NEAR(patch.row(i)[16] - mean, (original.row(i)[16] - mean) * expected, 0.01f) << i;
  }
  EXPECT_NEAR(patch.row(0)[0], mean, 10);

  vfr_normalizePatch(patch);
  EXPECT_NEAR(std::accumulate(patch.begin(), patch.end(), 0.0), 0, 1e-3);
  EXPECT_NEAR(std::inner_product(patch.begin(), patch.end(), patch.begin(), 0.0), patch.size(), 0.01);
  patch.fill(3);
  vfr_normalizePatch(patch);
  EXPECT_EQ(std::count(patch.begin(), patch.end(), 0.0f), patch.size());
}
