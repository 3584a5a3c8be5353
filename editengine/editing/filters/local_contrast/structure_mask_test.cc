#include "editing/filters/local_contrast/structure_mask.h"

#include <gtest/gtest.h>
#include <math.h>

#include "util/pipeline.h"

namespace {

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

TEST(StructureMaskTest, ComputesAPart) {
  Image photo = Grating(800, 600, 5), faces(2, 2), whole(800, 600), part(2, 10);
  faces.pixels[0] = 255;
  ASSERT_EQ(structure_mask(&faces.view, &photo.view, 150, 200, &whole.view), 0);
  part.view.min[0] = 400, part.view.min[1] = 290;
  ASSERT_EQ(structure_mask(&faces.view, &photo.view, 150, 200, &part.view), 0);
  for (int i = 0; i < 20; ++i) EXPECT_EQ(part.pixels[i], whole.pixels[(290 + i / 2) * 800 + 400 + i % 2]);
}

}  // namespace
