#include "base/saturating_int.h"

#include <gtest/gtest.h>
#include <math.h>

namespace {

TEST(SaturatingIntTest, TruncatesAndStopsAtTheEndsOfTheRange) {
  const struct {
    float value;
    int as_int;
    int as_int16;
    int as_uint8;
  } cases[] = {
      {-1.9f, -1, -1, 0},
      {255.9f, 255, 255, 255},
      {40000, 40000, 32767, 255},
      {2147483520, 2147483520, 32767, 255},  // the largest float that fits
      {2147483648.f, 2147483647, 32767, 255},
      {-3e9f, -2147483648, -32768, 0},
      {INFINITY, 2147483647, 32767, 255},
      {-INFINITY, -2147483648, -32768, 0},
      {NAN, 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    EXPECT_EQ(SaturatingInt(c.value), c.as_int);
    EXPECT_EQ(SaturatingInt(double{c.value}), c.as_int);
    EXPECT_EQ(SaturatingInt<int16_t>(c.value), c.as_int16);
    EXPECT_EQ(SaturatingInt<uint8_t>(c.value), c.as_uint8);
  }
}

}  // namespace
