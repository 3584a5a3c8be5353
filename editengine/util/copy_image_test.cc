/*
 * Tests both copying functions with one table of sizes and offsets, in every pairing of three
 * layouts. The source gets a value computed from its coordinates, the destination a constant, and
 * after the copy each destination element is compared with what its coordinates call for. The
 * functions differ outside the source: one leaves the old 9, the other writes 255.
 */
#include "util/copy_image.h"

#include <gtest/gtest.h>
#include <string.h>

#include "util/pixel_bytes.h"

namespace {

constexpr PixelBytes::Layout kLayouts[] = {PixelBytes::kChunky, PixelBytes::kPlanar, PixelBytes::kLineInterleaved};

struct Size {
  int width, height, channels;
};

// Every element tells its own coordinates.
uint64_t Pattern(int x, int y, int c) { return (x * 3 + y * 50 + c * 7 + 1) * uint64_t{0x0101010101010101}; }

template <class T>
void Fill(const buffer_t& image, uint64_t (*value)(int x, int y, int c)) {
  // Channels count from 0, as the tests leave `min[2]` at 0.
  for (int c = 0; c < image.extent[2]; ++c) {
    for (int y = 0; y < image.extent[1]; ++y) {
      for (int x = 0; x < image.extent[0]; ++x) {
        // The value follows the image's own coordinates. With `Pattern`, x 1, y 2 and channel 1
        // give 3 + 100 + 7 + 1 = 111, repeated in all eight bytes, so a wide element that was
        // copied only in part shows.
        const int at_x = image.min[0] + x, at_y = image.min[1] + y;
        *ElementAt<T>(image, at_x, at_y, c) = static_cast<T>(value(at_x, at_y, c));
      }
    }
  }
}

// Copies between all layouts, with the coordinates of the destination moved by some pixels, and checks every element of
// the destination: what both images hold comes from the source, the rest is `outside`.
template <class T, class Copy>
void CheckCopies(const Copy& copy, T outside) {
  // Besides equal sizes, the table has a channel too many or too few, a destination that surrounds
  // the source, one that overlaps only its far corner (columns 20 to 32, rows 5 to 8), and one 40
  // pixels away that shares nothing.
  const struct {
    Size from, to;
    int move_x, move_y;
  } cases[] = {
      {{19, 6, 3}, {19, 6, 3}, 0, 0},  {{19, 6, 4}, {19, 6, 4}, 0, 0},   {{19, 6, 3}, {19, 6, 4}, 0, 0},
      {{5, 4, 4}, {5, 4, 3}, 0, 0},    {{1, 1, 1}, {3, 2, 4}, -1, -1},   {{19, 6, 3}, {25, 9, 3}, -2, -1},
      {{33, 9, 3}, {17, 6, 3}, 20, 5}, {{19, 6, 3}, {19, 6, 3}, 40, 40},
  };
  for (const auto& c : cases) {
    for (const auto from_layout : kLayouts) {
      for (const auto to_layout : kLayouts) {
        // The first number is the index of the case in the table.
        SCOPED_TRACE(testing::Message() << &c - cases << ", layouts " << from_layout << " and " << to_layout);
        PixelBytes from(from_layout), to(to_layout);
        ASSERT_TRUE(from.InitFromDimensions(c.from.width, c.from.height, c.from.channels, sizeof(T), 32));
        ASSERT_TRUE(to.InitFromDimensions(c.to.width, c.to.height, c.to.channels, sizeof(T), 1));
        Fill<T>(*from.buffer(), Pattern);
        Fill<T>(*to.buffer(), [](int, int, int) { return uint64_t{9}; });
        // Shares the memory of `to`; only the coordinates change. With a move of -1 the
        // destination's first pixel lies at (-1, -1), and the source's pixel (0, 0) lands in its
        // second column and second row.
        buffer_t moved = *to.buffer();
        moved.min[0] = c.move_x;
        moved.min[1] = c.move_y;
        ASSERT_TRUE(copy(*from.buffer(), moved));
        for (int channel = 0; channel < c.to.channels; ++channel) {
          for (int y = c.move_y; y < c.move_y + c.to.height; ++y) {
            for (int x = c.move_x; x < c.move_x + c.to.width; ++x) {
              const bool is_inside =
                  x >= 0 && x < c.from.width && y >= 0 && y < c.from.height && channel < c.from.channels;
              // The cast keeps the low bytes, just as `Fill` stored them.
              const T expected = is_inside ? static_cast<T>(Pattern(x, y, channel)) : outside;
              ASSERT_EQ(*ElementAt<T>(moved, x, y, channel), expected) << x << ", " << y << ", " << channel;
            }
          }
        }
      }
    }
  }
}

TEST(CopyTest, CopyBufferContentsLeavesWhatLiesOutside) {
  // Takes the destination by value to get a descriptor it may pass as non-const; the pixels behind
  // it are still the test's.
  const auto copy = [](const buffer_t& from, buffer_t to) { return CopyBufferContents(&from, &to); };
  CheckCopies<uint8_t>(copy, 9);
  CheckCopies<uint16_t>(copy, 9);
  CheckCopies<uint32_t>(copy, 9);
  CheckCopies<uint64_t>(copy, 9);
}

TEST(CopyTest, CopyUint8BufferWrites255Outside) { CheckCopies<uint8_t>(CopyUint8Buffer, 255); }

TEST(CopyTest, TakesImagesWithoutChannelsAndRefusesOnesWithoutPixels) {
  uint8_t from[] = {1, 2, 3, 4, 5, 6}, to[6];
  // Two sizes leave the channel extent at 0, which both functions must treat as one channel.
  const buffer_t source = MakeBuffer(from, {3, 2}, {0, 1});
  buffer_t destination = MakeBuffer(to, {3, 2}, {0, 1});
  // The plus turns each lambda into a plain function pointer, so both have one type and fit in the
  // same list.
  for (const auto copy : {+[](const buffer_t&a, buffer_t b) { return CopyBufferContents(&a, &b); },
                          +[](const buffer_t&a, buffer_t b) { return CopyUint8Buffer(a, b); }}) {
    // Clears what the first function wrote, so that the second can't pass on its result.
    memset(to, 0, sizeof to);
    EXPECT_TRUE(copy(source, destination));
    EXPECT_EQ(memcmp(from, to, sizeof to), 0);
    EXPECT_FALSE(copy({}, destination));
    EXPECT_FALSE(copy(source, {}));
  }
  buffer_t wrong = destination;
  // Only the declared size changes. One function refuses sizes that differ, the other anything but
  // bytes.
  wrong.elem_size = 2;
  EXPECT_FALSE(CopyBufferContents(&source, &wrong));
  EXPECT_FALSE(CopyUint8Buffer(source, wrong));
  // Asked of `CopyUint8Buffer` alone: `CopyBufferContents` finds no common pixels in an empty
  // image and returns true.
  for (const int dimension : {0, 1}) {
    buffer_t empty = destination;
    empty.extent[dimension] = 0;
    EXPECT_FALSE(CopyUint8Buffer(source, empty));
    EXPECT_FALSE(CopyUint8Buffer(empty, destination));
  }
}

}  // namespace
