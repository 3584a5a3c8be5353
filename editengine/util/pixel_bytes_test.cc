#include "util/pixel_bytes.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(PixelBytesTest, LaysOutRowsByAlignment) {
  const struct {
    PixelBytes::Layout layout;
    int channels;
    std::vector<int> strides;
  } cases[] = {
      {PixelBytes::kPlanar, 3, {1, 128, 6400, 19200}},         {PixelBytes::kChunky, 3, {3, 320, 1, 16000}},
      {PixelBytes::kLineInterleaved, 3, {1, 384, 128, 19200}}, {PixelBytes::kChunky, 1, {1, 128, 6400, 6400}},
      {PixelBytes::kLineInterleaved, 1, {1, 128, 6400, 6400}},
  };
  for (const auto& c : cases) {
    PixelBytes image(c.layout);
    ASSERT_TRUE(image.InitFromDimensions(100, 50, c.channels, 1, 32));
    EXPECT_THAT(image.buffer()->extent, ElementsAre(100, 50, c.channels, 0));
    EXPECT_THAT(image.buffer()->stride, testing::ElementsAreArray(c.strides));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(image.buffer()->host) % 32, 0u);
    // The address sanitizer knows where the block ends.
    *ElementAt<volatile uint8_t>(*image.buffer(), 99, 49, c.channels - 1) = 1;
  }
}

TEST(PixelBytesTest, KeepsItsPixelsWhenNothingChanges) {
  PixelBytes image;
  ASSERT_TRUE(image.InitFromDimensions(100, 50, 3, 1, 32));
  const uint8_t* const pixels = image.buffer()->host;
  EXPECT_TRUE(image.InitFromDimensions(100, 50, 3, 1, 1));
  EXPECT_FALSE(image.InitFromDimensions(0, 50, 3, 1, 32));
  EXPECT_FALSE(image.InitFromDimensions(100, 50, 3, 3, 32));
  EXPECT_FALSE(image.InitFromDimensions(100, 50, 3, 1, 0));
  EXPECT_FALSE(image.InitFromDimensions(32768, 32768, 4, 1, 1));  // 2^32 bytes
  EXPECT_FALSE(image.InitFromDimensions(2147483647, 2147483647, 2147483647, 8, 2147483647));
  EXPECT_FALSE(image.InitFromPixelBytes(image, true));
  EXPECT_FALSE(image.InitFromBuffer({}));
  EXPECT_EQ(image.buffer()->host, pixels);
  EXPECT_EQ(image.buffer()->stride[1], 128);
}

TEST(PixelBytesTest, IsEmptyWhenThereIsNoMemory) {
  if (sizeof(void*) > 4) return;  // 2 GiB are to be had there
  PixelBytes image;
  ASSERT_TRUE(image.InitFromDimensions(100, 50, 3, 1, 32));
  std::vector<std::unique_ptr<PixelBytes>> others;
  do {
    others.push_back(std::make_unique<PixelBytes>());
  } while (others.back()->InitFromDimensions(32768, 32767, 1, 1, 1));
  EXPECT_FALSE(image.InitFromDimensions(32768, 32767, 1, 1, 1));
  EXPECT_EQ(image.buffer()->host, nullptr);
  EXPECT_TRUE(image.InitFromDimensions(100, 50, 3, 1, 32));
  EXPECT_NE(image.buffer()->host, nullptr);
}

TEST(PixelBytesTest, TakesOverAnotherImage) {
  uint16_t pixels[] = {1, 2, 3, 4, 5, 6};
  PixelBytes image, copy(PixelBytes::kChunky), same_size;
  ASSERT_TRUE(image.InitFromBuffer(MakeBuffer(pixels, {1, 2, 3}, {2, 0, 1})));
  ASSERT_TRUE(copy.InitFromPixelBytes(image, true));
  EXPECT_EQ(*ElementAt<uint16_t>(*copy.buffer(), 0, 1, 0), 4);
  ASSERT_TRUE(same_size.InitFromPixelBytes(image, false));
  EXPECT_EQ(same_size.height(), 2);
  EXPECT_EQ(same_size.buffer()->elem_size, 2);
  EXPECT_FALSE(image.InitFromBuffer(MakeBuffer(pixels, {3, 2}, {0, 1})));  // no channels
}

char pixel;

TEST(BufferTest, PermutationsListTheDimensionsFromTheInnermost) {
  EXPECT_THAT(MakeBuffer(&pixel, {4, 3}, {0, 1}).stride, ElementsAre(1, 4, 12, 0));
  EXPECT_THAT(MakeBuffer(&pixel, {5, 6, 4}, {2, 0, 1}).stride, ElementsAre(4, 20, 1, 120));
  EXPECT_THAT(MakeIdentityPermutation(3), ElementsAre(0, 1, 2));
  EXPECT_TRUE(internal::IsPermutation({2, 0, 1}));
  EXPECT_TRUE(internal::IsPermutation({}));
  for (const std::vector<int>& list : {std::vector<int>{0, 0}, {0, 2}, {-1, 0}}) {
    EXPECT_FALSE(internal::IsPermutation(list));
  }
}

TEST(BufferDeathTest, RefusesSizesAndOrdersThatDoNotFit) {
  EXPECT_DEATH(MakeBuffer(&pixel, {1, 1, 1, 1, 1}, {0, 1, 2, 3, 4}), "Check failed: sizes.size\\(\\) <= 4 ");
  EXPECT_DEATH(MakeBuffer(&pixel, {1, 1}, {0}), "Check failed: permutation.size\\(\\) == sizes.size\\(\\) ");
  EXPECT_DEATH(MakeBuffer(&pixel, {1, 1}, {0, 2}), "Check failed: internal::IsPermutation\\(permutation\\) ");
}

}  // namespace
