#include "editing/filters/partial_haar_filter.h"

#include "editing/filters/test_image.h"
#include "util/pipeline.h"

namespace {

// Each block of 4 x 4 pixels gives its sum and three differences between its halves.
TEST(PartialHaarFilterTest, SumsAndDifferencesOfBlocks) {
  constexpr int kWidth = 37, kHeight = 13;
  for (const auto layout : {PixelBytes::kPlanar, PixelBytes::kChunky}) {
    TestImage photo(layout, kWidth, kHeight, 3,
                    [](int x, int y, int c) { return (x * x * 3 + y * 50 + x * y + c) % 256; });
    PixelBytes result;
    ASSERT_TRUE(result.InitFromDimensions(kWidth / 2, kHeight / 2, 3, 2, 32));
    ASSERT_EQ(partial_haar_filter_2_levels(photo.buffer(), result.buffer()), 0);
    for (int c = 0; c < 3; ++c) {
      for (int y = 0; y < kHeight / 2; ++y) {
        for (int x = 0; x < kWidth / 2; ++x) {
          const int block_x = x % (kWidth / 4), block_y = y % (kHeight / 4);
          int expected = 0;
          for (int i = 0; i < 16; ++i) {
            const bool is_negative = (x != block_x && i % 4 >= 2) != (y != block_y && i / 4 >= 2);
            expected += (is_negative ? -1 : 1) * photo.At(4 * block_x + i % 4, 4 * block_y + i / 4, c);
          }
          ASSERT_EQ(*ElementAt<int16_t>(*result.buffer(), x, y, c), expected) << x << ", " << y;
        }
      }
    }
  }
  EXPECT_EQ(PipelineBytesInUse(), 0u);
}

}  // namespace
