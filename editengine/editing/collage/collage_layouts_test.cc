#include "editing/collage/collage_layouts.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora_editing_collage {
namespace {

// All that a slip in the table would break: the margins are even, the tiles fill the rest, and wider ones come later.
TEST(CollageLayoutsTest, TilesFillTheCanvas) {
  constexpr float kRounding = 1e-6f;
  struct {
    int photo_count;
    float frame, gap;
  } cases[] = {{2, 0.02f, 0.0125f}, {3, 0.02f, 0.016f}, {4, 0.02f, 0.016f},  {5, 0.024f, 0.008f},
               {6, 0.02f, 0.012f},  {7, 0.02f, 0.012f}, {8, 0.024f, 0.008f}, {9, 0.024f, 0.008f}};
  for (const auto& [photo_count, frame, gap] : cases) {
    ASSERT_FALSE(LayoutsFor(photo_count).empty());
    for (const CollageLayout& layout : LayoutsFor(photo_count)) {
      float area = 0, ratio = 0;
      for (const LayoutTile& a : layout.tiles()) {
        EXPECT_GE(a.width / a.height, ratio);
        ratio = a.width / a.height;
        EXPECT_GE(std::min(a.x, a.y), frame - kRounding);
        EXPECT_LE(std::max(a.x + a.width, a.y + a.height), 1 - frame + kRounding);
        for (const LayoutTile& b : layout.tiles()) {
          const float apart_x = std::max(a.x - b.x - b.width, b.x - a.x - a.width);
          const float apart_y = std::max(a.y - b.y - b.height, b.y - a.y - a.height);
          EXPECT_TRUE(&a == &b || std::max(apart_x, apart_y) >= gap - kRounding) << photo_count << " photos";
        }
        area += (a.width + gap) * (a.height + gap);
      }
      // With half a gap around each, the tiles cover all but the frame.
      const float side = 1 - 2 * frame + gap;
      EXPECT_NEAR(area, side * side, 10 * kRounding) << photo_count << " photos";
    }
  }
}

TEST(CollageLayoutsTest, TellsTheSizeThatPhotosNeed) {
  struct {
    int photo_count, size, needed;
  } cases[] = {{2, 1000, 960}, {2, 1024, 983},  {4, 2048, 966}, {6, 2000, 1272},
               {9, 2048, 800}, {9, 4096, 1277}, {1, 9000, 800}, {10, 9000, 800}};
  for (const auto& [photo_count, size, needed] : cases) EXPECT_EQ(MaxSizeForInput(photo_count, size), needed);
}

}  // namespace
}  // namespace lumora_editing_collage
