#include "editing/filters/apply_3d_lookup.h"

#include <gmock/gmock.h>
#include <math.h>

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

using testing::ElementsAre;

constexpr int kColors = 18 * 18;

// All levels in steps of 15, the last rows above the range of the blue axis that tables can follow.
TestImage AllColors() {
  return {PixelBytes::kPlanar, kColors, 18, 3, [](int x, int y, int c) {
            return 15 * (c == 0 ? x % 18 : c == 1 ? x / 18 : y);
          }};
}

// Tables side by side: each gives the colour for levels r, g and b.
using Map = std::array<int, 3> (*)(int r, int g, int b);
TestImage Tables(const std::vector<Map>& maps) {
  return {PixelBytes::kChunky, static_cast<int>(17 * maps.size()), 289, 3,
          [&](int x, int y, int c) { return maps[x / 17](x % 17 * 16, y % 17 * 16, y / 17 * 16)[c]; }};
}

std::array<int, 3> Affine(int r, int g, int b) {
  return {std::min(r / 2 + g / 4, 255), std::min(g, 255), std::max(240 - b, 0)};
}
std::array<int, 3> Swap(int r, int g, int b) { return {std::min(b, 255), std::min(r, 255), std::min(g, 255)}; }

// Interpolation keeps affine maps.
void ExpectMapped(const TestImage& colors, const TestImage& result, Map map) {
  for (int y = 0; y <= 16; ++y) {
    for (int x = 0; x < kColors; ++x) {
      const auto expected = map(colors.At(x, y, 0), colors.At(x, y, 1), colors.At(x, y, 2));
      for (int c = 0; c < 3; ++c) ASSERT_NEAR(result.At(x, y, c), expected[c], 2) << x << ", " << y << ", " << c;
    }
  }
}

TEST(Apply3dLookupTest, InterpolatesBetweenGridPoints) {
  TestImage colors = AllColors(), result(kColors, 18, 3), table = Tables({Affine});
  ASSERT_EQ(apply_3d_lookup_planar(colors.buffer(), table.buffer(), result.buffer()), 0);
  ExpectMapped(colors, result, Affine);
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

TEST(Apply3dLookupTest, BlendsTheTablesOfALook) {
  TestImage colors = AllColors(), result(kColors, 18, 3), look = Tables({Affine, Swap});
  const auto apply = [&](float strength, bool is_grayscale) {
    return apply_two_3d_lookup_planar(colors.buffer(), look.buffer(), strength, is_grayscale, result.buffer());
  };
  const struct {
    float strength;
    bool is_grayscale;
    Map map;
  } cases[] = {
      {0, false,
       [](int r, int g, int b) -> std::array<int, 3> {
         return {r, g, b};
       }},
      {0, true,
       [](int r, int g, int b) -> std::array<int, 3> {
         const int gray = lround(0.3 * r + 0.59 * g + 0.11 * b);
         return {gray, gray, gray};
       }},
      {0.25f, false,
       [](int r, int g, int b) -> std::array<int, 3> {
         return {(r + r / 2 + g / 4) / 2, g, (b + 240 - b) / 2};
       }},
      {0.5f, false, Affine},
      {0.75f, false,
       [](int r, int g, int b) -> std::array<int, 3> {
         return {(r / 2 + g / 4 + b) / 2, (g + r) / 2, (240 - b + g) / 2};
       }},
      {1, false, Swap},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.strength);
    ASSERT_EQ(apply(c.strength, c.is_grayscale), 0);
    ExpectMapped(colors, result, c.map);
  }
  EXPECT_EQ(apply(1.0001f, false), kAboveMaximum);
  EXPECT_EQ(apply(-0.1f, false), kBelowMinimum);
  EXPECT_EQ(apply(NAN, false), kAboveMaximum);
}

// The last step of an axis reaches to 256 in one kind of table and to 255 in the other.
TEST(Apply3dLookupTest, RoundsDown) {
  const uint8_t levels[] = {0, 1, 15, 16, 100, 128, 200, 254, 255, 0, 0, 0, 0, 0, 0, 0};
  TestImage row(PixelBytes::kPlanar, 16, 1, 3, [&](int x, int, int) { return levels[x]; }), result(16, 1, 3);
  const auto first_levels = [&] {
    std::vector<int> levels;
    for (int x = 0; x < 9; ++x) levels.push_back(result.At(x, 0, 2));
    return levels;
  };
  const Map identity = [](int r, int g, int b) -> std::array<int, 3> {
    return {std::min(r, 255), std::min(g, 255), std::min(b, 255)};
  };
  TestImage table = Tables({identity}), look = Tables({identity, identity});
  ASSERT_EQ(apply_3d_lookup_planar(row.buffer(), table.buffer(), result.buffer()), 0);
  EXPECT_THAT(first_levels(), ElementsAre(0, 1, 15, 16, 100, 128, 200, 253, 254));
  ASSERT_EQ(apply_two_3d_lookup_planar(row.buffer(), look.buffer(), 0, false, result.buffer()), 0);
  EXPECT_THAT(first_levels(), ElementsAre(0, 1, 15, 16, 100, 128, 199, 253, 254));
}

TEST(Apply3dLookupTest, RefusesOtherTables) {
  TestImage table = Tables({Affine}), look = Tables({Affine, Swap}), three = Tables({Affine, Swap, Swap});
  const struct {
    TestImage* table;
    int as_table, as_look;
  } cases[] = {
      {&table, 0, kAccessOutOfBounds},
      {&look, kConstraintViolated, 0},
      {&three, kConstraintViolated, kConstraintViolated},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.table->width());
    TestImage photo(1, 1, 3), result(1, 1, 3);
    EXPECT_EQ(apply_3d_lookup_planar(photo.buffer(), c.table->buffer(), result.buffer()), c.as_table);
    EXPECT_EQ(apply_two_3d_lookup_planar(photo.buffer(), c.table->buffer(), 1, false, result.buffer()), c.as_look);
  }
}

}  // namespace
