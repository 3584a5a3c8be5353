#include "editing/filters/local_contrast/pop_blender_util.h"

#include <gtest/gtest.h>
#include <math.h>

#include "platform/log_lines.h"
#include "util/pipeline.h"

namespace {

constexpr int kOffset = 7;
constexpr float kStrength = 2.25f;

// An image of one colour.
struct Plain : PixelBytes {
  Plain(int width, int height, const std::vector<uint8_t>& color) {
    EXPECT_TRUE(InitFromDimensions(width, height, color.size(), 1, 32));
    for (int y = 0; y < height; ++y) {
      for (size_t c = 0; c < color.size(); ++c) {
        std::fill_n(ElementAt<uint8_t>(*buffer(), 0, y, c), width, color[c]);
      }
    }
  }
};

// Fine and coarse texture of many colours.
struct Photo : PixelBytes {
  Photo(Layout layout, int width, int height) : PixelBytes(layout) {
    EXPECT_TRUE(InitFromDimensions(width, height, 3, 1, 1));
    uint32_t random = 1;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        for (int c = 0; c < 3; ++c) {
          random = random * 1664525 + 1013904223;
          const int noise = x < width / 2 ? 0 : random >> 27;
          *ElementAt<uint8_t>(*buffer(), x, y, c) =
              x * x / 60 % 80 + y * (c + 1) / 4 % 90 + (x / 50 + y / 40) % 2 * 50 + noise;
        }
      }
    }
  }
};

struct Faces {
  explicit Faces(std::vector<float> edges)
      : edges(edges), view(MakeBuffer(this->edges.data(), {4, static_cast<int>(edges.size()) / 4}, {0, 1})) {}
  std::vector<float> edges;
  buffer_t view;
};

uint32_t Checksum(const PixelBytes& image) {
  uint32_t sum = 2166136261;
  for (int c = 0; c < image.channels(); ++c) {
    for (int y = 0; y < image.height(); ++y) {
      for (int x = 0; x < image.width(); ++x) sum = (sum ^ *ElementAt<uint8_t>(*image.buffer(), x, y, c)) * 16777619;
    }
  }
  return sum;
}

// The same bytes on every processor, in every layout and, as the tests run twice, with any number of workers. The
// checksums are those of a slow program that computes each pixel of each step by its definition.
TEST(PopImageTest, IsTheSameEverywhere) {
  const struct {
    int width, height, offset;
    bool use_structure_mask;
    uint32_t checksum;
  } cases[] = {{97, 61, 7, true, 0x2561aa53},
               {301, 223, 4, true, 0xa22cc689},
               {701, 403, 4, true, 0xe03b4bff},
               {223, 301, 9, false, 0x967ecea5}};
  Faces faces({0.1f, 0.2f, 0.3f, 0.5f, 0.25f, 0.4f, 0.6f, 0.45f});
  for (const auto& c : cases) {
    for (const auto layout : {PixelBytes::kPlanar, PixelBytes::kLineInterleaved}) {
      const Photo photo(layout, c.width, c.height);
      PixelBytes pop(layout);
      ASSERT_TRUE(ComputePopAndFaceProtectionMask(*photo.buffer(), c.use_structure_mask, c.offset, kStrength,
                                                  faces.view, &pop));
      EXPECT_EQ(Checksum(pop), c.checksum) << c.width << " x " << c.height;
    }
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

// Of even colours only the distance from grey is left, by 0.2 of it and less near white.
TEST(PopImageTest, LiftsTheColorsOfAnEvenImage) {
  const struct {
    std::vector<uint8_t> color;
    float strength;
    std::vector<int> details;
  } cases[] = {
      {{128, 128, 128}, kStrength, {130, 130, 130}}, {{230, 90, 60}, kStrength, {175, 115, 101}},
      {{255, 190, 112}, kStrength, {152, 128, 95}},  {{230, 90, 60}, 1, {149, 122, 116}},
      {{230, 90, 60}, 0, {128, 128, 128}},           {{230, 90, 60}, 1e30f, {255, 0, 0}},
      {{128, 128, 128}, 100, {228, 228, 228}},
  };
  for (const auto& c : cases) {
    const Plain image(40, 30, c.color);
    PixelBytes pop;
    for (const bool use_structure_mask : {false, true}) {
      ASSERT_TRUE(ComputePopOnly(*image.buffer(), use_structure_mask, kOffset, c.strength, &pop));
      for (int channel = 0; channel < 3; ++channel) {
        EXPECT_EQ(*ElementAt<uint8_t>(*pop.buffer(), 20, 15, channel), use_structure_mask ? 128 : c.details[channel]);
      }
    }
  }
}

TEST(PopImageTest, ProtectsFaces) {
  const struct {
    int width, height, x, y, mask;
  } cases[] = {
      {100, 100, 25, 50, 0},    {100, 100, 75, 50, 0},    {100, 100, 24, 50, 25},  {100, 100, 20, 50, 127},
      {100, 100, 16, 50, 229},  {100, 100, 15, 50, 254},  {100, 100, 14, 50, 255}, {100, 100, 76, 50, 25},
      {100, 100, 80, 50, 127},  {100, 100, 85, 50, 255},  {200, 100, 40, 50, 127}, {200, 100, 30, 50, 254},
      {200, 100, 100, 20, 127}, {200, 100, 100, 15, 254}, {200, 100, 100, 0, 255},
  };
  // A second face far away doesn't matter.
  Faces faces({0.25f, 0.25f, 0.75f, 0.75f, 0.95f, 0.95f, 1, 1}), none({});
  uint8_t placeholder = 0;
  const buffer_t no_boxes = MakeBuffer(&placeholder, {1, 1}, {0, 1});
  for (const auto& c : cases) {
    const Plain image(c.width, c.height, {1, 2, 3});
    PixelBytes pop;
    ASSERT_TRUE(ComputeFaceProtectionMaskOnly(*image.buffer(), faces.view, &pop));
    EXPECT_EQ(*ElementAt<uint8_t>(*pop.buffer(), c.x, c.y, 3), c.mask) << c.x << ", " << c.y << " of " << c.width;
    for (const buffer_t& boxes : {none.view, no_boxes}) {
      ASSERT_TRUE(ComputeFaceProtectionMaskOnly(*image.buffer(), boxes, &pop));
      EXPECT_EQ(*ElementAt<uint8_t>(*pop.buffer(), c.x, c.y, 3), 255);
    }
  }
}

TEST(PopImageTest, RefusesWhatItCannotCompute) {
  const Plain good(40, 30, {1, 2, 3}), narrow(1, 30, {1, 2, 3}), low(30, 1, {1, 2, 3}), grey(40, 30, {1});
  const struct {
    const PixelBytes& image;
    int offset;
    float strength;
    PixelBytes::Layout layout;
    bool good;
  } cases[] = {
      {good, 9, 0, PixelBytes::kPlanar, true},    {good, 3, 1, PixelBytes::kPlanar, false},
      {good, 10, 1, PixelBytes::kPlanar, false},  {good, 7, -0.5f, PixelBytes::kPlanar, false},
      {good, 7, NAN, PixelBytes::kPlanar, false}, {good, 7, 1, PixelBytes::kChunky, false},
      {narrow, 7, 1, PixelBytes::kPlanar, true},  {low, 7, 1, PixelBytes::kPlanar, true},
      {grey, 7, 1, PixelBytes::kPlanar, false},
  };
  Faces none({});
  for (const auto& c : cases) {
    PixelBytes pop(c.layout);
    platform::TakeLogLines();
    EXPECT_EQ(ComputePopAndFaceProtectionMask(*c.image.buffer(), true, c.offset, c.strength, none.view, &pop), c.good);
    const auto lines = platform::TakeLogLines();
    ASSERT_EQ(lines.size(), c.good ? 0u : 3u);
    if (c.good) continue;
    EXPECT_NE(lines[2].text.find("ComputePopOnly failed"), std::string::npos);
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

// Pictures whose smaller side vanishes on the grid of the structure mask.
TEST(PopImageTest, TakesVeryLongImages) {
  for (const auto& [width, height] : {std::pair(8000, 16), std::pair(16, 8000)}) {
    const Photo photo(PixelBytes::kPlanar, width, height);
    PixelBytes pop;
    EXPECT_TRUE(ComputePopOnly(*photo.buffer(), true, kOffset, kStrength, &pop));
  }
}

}  // namespace
