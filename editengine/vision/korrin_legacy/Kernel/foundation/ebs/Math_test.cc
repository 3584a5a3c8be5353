#include "foundation/ebs/Math.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "foundation/ert/Error.h"

namespace {

TEST(Random, FollowsTheMinimalStandardGenerator) {
  uint32 state = 1;
  for (int32 i = 0; i < 10000; ++i) state = ebs_randomInt(state);
  EXPECT_EQ(state, 1043618065u);  // the generator's published check value
  EXPECT_EQ(ebs_randomInt(0), ebs_randomInt(1));
  EXPECT_EQ(ebs_randomInt(0xFFFFFFFF), ebs_randomInt(0x7FFFFFFE));
  EXPECT_EQ(ebs_randomDouble(ebs_randomDouble(1 / 2147483647.0)), 282475249 / 2147483647.0);
}

TEST(DotProduct, AddsInTheTypeOfItsResult) {
  const int8 bytes[9] = {-128, 127, 3, -4, 5, 6, 7, 8, 9};
  EXPECT_EQ(ebs_dotProduct(bytes, bytes, 9), 16384 + 16129 + 9 + 16 + 25 + 36 + 49 + 64 + 81);
  EXPECT_EQ(ebs_dotProduct(bytes, bytes, 0), 0);
  const int16 shorts[3] = {32767, 32767, 32767};
  EXPECT_EQ(ebs_dotProduct(shorts, shorts, 3), -1073938429);  // wraps
  const float floats[4] = {1e8, 1, -1e8, 1}, ones[4] = {1, 1, 1, 1};
  EXPECT_EQ(ebs_dotProduct(floats, ones, 4), 1);  // the second element is lost beside the first
  const double doubles[4] = {1e8, 1, -1e8, 1}, doubleOnes[4] = {1, 1, 1, 1};
  EXPECT_EQ(ebs_dotProduct(doubles, doubleOnes, 4), 2);
}

TEST(FastFermi, StaysNearTheLogisticFunction) {
  for (float x = -10; x < 10; x += 0.03125f) {
    const double logistic = 1 / (1 + std::exp(-double(x)));
    // Straight lines between points at a distance of 0.5; they meet the curve there.
    const double tolerance = std::fmod(x, 0.5f) == 0 ? 1e-7 : 0.0031;
    ASSERT_NEAR(ebs_fastFermi(x), logistic, tolerance) << x;
  }
  EXPECT_EQ(ebs_fastFermi(0), 0.5f);
  EXPECT_EQ(ebs_fastFermi(-10.1f), 0.00001f);
  for (const float x : {10.0f, 40000.0f, std::numeric_limits<float>::infinity()}) EXPECT_EQ(ebs_fastFermi(x), 0.99999f);
}

TEST(AlmostEqual, AllowsATenThousandth) {
  EXPECT_TRUE(ebs_almostEqual(1.0f, 1.00009f));
  EXPECT_FALSE(ebs_almostEqual(1.0f, 1.00011f));
  EXPECT_TRUE(ebs_almostEqual(0.0f, -0.0f));
  EXPECT_FALSE(ebs_almostEqual(0.0f, 1e-30f));
}

TEST(SafeLog2, TakesPowersOfTwo) {
  EXPECT_EQ(ebs_safeLog2(1), 0);
  EXPECT_EQ(ebs_safeLog2(128), 7);
  for (const int32 number : {0, -8, 3, 12}) EXPECT_THROW(ebs_safeLog2(number), ert_RangeError) << number;
}

}  // namespace
