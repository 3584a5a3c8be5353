#include "editing/filters/pop_blender.h"

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

TEST(PopBlenderTest, AddsDetailButSparesFaces) {
  const struct {
    float strength;
    int free_of_faces, level, pop, expected;
  } cases[] = {
      {1, 255, 200, 255, 255}, {1, 255, 200, 0, 72},      // too bright; 200 - 128
      {1, 255, 100, 200, 172}, {1, 0, 100, 200, 128},     // 100 + 72; 100 + 0.4 x 72
      {1, 128, 100, 200, 150},                            // 100 + 0.7 x 72
      {2, 255, 10, 0, 0},      {0.2f, 0, 100, 200, 114},  // 100 + 0.2 x 72: faces never get more than the rest
      {1, 77, 33, 128, 33},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.expected);
    for (const int width : {4, 5, 37}) {
      // The channels and columns differ, so that a mix-up shows.
      TestImage input(PixelBytes::kPlanar, width, 2, 3,
                      [&](int x, int, int plane) { return x == plane ? 50 : c.level; });
      TestImage pop(PixelBytes::kPlanar, width, 2, 4, [&](int x, int, int plane) {
        return plane == 3 ? c.free_of_faces : x == plane ? 128 : c.pop;
      });
      TestImage result(width, 2, 3);
      ASSERT_EQ(pop_blender(input.buffer(), pop.buffer(), 0.4f, c.strength, result.buffer()), 0);
      for (int x = 0; x < width; ++x) {
        for (int plane = 0; plane < 3; ++plane) {
          EXPECT_EQ(result.At(x, 0, plane), x == plane ? 50 : c.expected);
          EXPECT_EQ(result.At(x, 1, plane), x == plane ? 50 : c.expected);
        }
      }
    }
  }
}

TEST(PopBlenderTest, RefusesWhatItCannotBlend) {
  const struct {
    int width, result_width, result_channels;
    float strength, face_strength;
    int status;
  } cases[] = {
      {5, 4, 3, 1, 0.4f, kAccessOutOfBounds},
      {5, 5, 4, 1, 0.4f, kBoundsNotCovered},
      {5, 5, 3, 2.5f, 0.4f, kAboveMaximum},
      {5, 5, 3, 1, -0.1f, kBelowMinimum},
  };
  for (const auto& c : cases) {
    TestImage input(c.width, 2, 3), pop(c.width, 2, 4), result(c.result_width, 2, c.result_channels);
    EXPECT_EQ(pop_blender(input.buffer(), pop.buffer(), c.face_strength, c.strength, result.buffer()), c.status);
    EXPECT_EQ(result.At(0, 0), 7);
  }
}

}  // namespace
