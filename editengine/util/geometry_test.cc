#include "util/geometry.h"

#include <gtest/gtest.h>

namespace {

TEST(RectangleTest, OrdersItsCorners) {
  const Rectangle<float> crossed({0.75f, 0}, {0.25f, 1});
  EXPECT_EQ(crossed.min.x, 0.25f);
  EXPECT_EQ(crossed.max.y, 1);
  EXPECT_EQ(crossed.Width(), 0.5f);
  EXPECT_EQ(Rectangle<int>(10, 20, 3, 4).max.y, 24);

  // Enlarging the empty rectangle by a point gives that point.
  const Rectangle<float> empty;
  EXPECT_EQ(std::min(empty.min.x, -7.f), -7);
  EXPECT_EQ(std::max(empty.max.y, -7.f), -7);
}

}  // namespace
