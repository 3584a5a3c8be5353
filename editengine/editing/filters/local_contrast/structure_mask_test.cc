#include "editing/filters/local_contrast/structure_mask.h"

#include <gmock/gmock.h>
#include <math.h>

#include "util/pipeline.h"

namespace {

using testing::ElementsAre;

struct Image {
  Image(int width, int height, int channels = 1)
      : pixels(size_t{1} * width * height * channels),
        view(MakeBuffer(pixels.data(), {width, height, channels}, {0, 1, 2})) {}
  std::vector<uint8_t> pixels;
  buffer_t view;
};

// A grating across the image.
Image Grating(int width, int height, double period) {
  Image image(width, height, 3);
  for (size_t i = 0; i < image.pixels.size(); ++i) {
    image.pixels[i] = lround(128 + 40 * cos(2 * M_PI * (i % width) / period));
  }
  return image;
}

TEST(StructureMaskTest, FindsFineTextureOnly) {
  const struct {
    int period, rating;
  } cases[] = {{2, 0}, {3, 255}, {5, 255}, {8, 255}, {10, 255}, {16, 255}, {25, 15}, {40, 0}};
  for (const auto& c : cases) {
    Image image = Grating(200, 100, c.period), mask(200, 100), no_face(1, 1);
    ASSERT_EQ(structure_mask(&no_face.view, &image.view, 100, 200, &mask.view), 0);
    EXPECT_NEAR(mask.pixels[50 * 200 + 100], c.rating, 1) << c.period;
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

TEST(StructureMaskTest, LeavesFacesOut) {
  Image image = Grating(200, 100, 5), mask(200, 100), face_on_the_left(2, 1);
  face_on_the_left.pixels[0] = 255;
  ASSERT_EQ(structure_mask(&face_on_the_left.view, &image.view, 100, 200, &mask.view), 0);
  EXPECT_EQ(mask.pixels[50 * 200 + 5], 0);
  EXPECT_GT(mask.pixels[50 * 200 + 195], 200);
}

TEST(StructureMaskTest, AsksForTheRowsItReads) {
  buffer_t face_mask, input, mask;
  face_mask.extent[0] = input.extent[0] = 800;
  face_mask.extent[1] = input.extent[1] = 600;
  mask.min[0] = 300, mask.min[1] = 200;
  mask.extent[0] = 2, mask.extent[1] = 10;
  ASSERT_EQ(structure_mask(&face_mask, &input, 150, 200, &mask), 0);
  EXPECT_THAT(face_mask.min, ElementsAre(0, 168, 0, 0));
  EXPECT_THAT(face_mask.extent, ElementsAre(800, 71, 0, 0));
  EXPECT_THAT(input.min, ElementsAre(0, 124, 0, 0));
  EXPECT_THAT(input.extent, ElementsAre(800, 159, 3, 0));
  EXPECT_THAT(mask.min, ElementsAre(298, 200, 0, 0));
  EXPECT_THAT(mask.extent, ElementsAre(4, 10, 0, 0));
}

}  // namespace
