/*
 * Tests drawing, moving and stretching of bitmaps, partly against small pictures written out by
 * hand and partly against a simple model that is checked pixel by pixel. The random rounds compare
 * a clipped bitmap with a larger unclipped one, or a moved block with a copy made before. Most
 * bitmaps come from blank(), and shapeOf() and rowOf() turn them into values that a failed
 * expectation can print. Random starts from a fixed seed, so a failure comes back in the next run.
 */
#include <cmath>

#include "foundation/ebs/Math.h"
#include "foundation/ert/ErrorTest.h"
#include "images/egr/Bitmap.h"

namespace {

using testing::ElementsAre;

// Sets all bytes to 0, padding included, because the tests expect 0 wherever nothing was drawn. It
// fills from row 0 on and so relies on the rows lying one after the other.
egr_Bitmap blank(egr_PixelType typeA, int32 widthA, int32 heightA) {
  egr_Bitmap bitmap(typeA, widthA, heightA);
  std::fill_n(bitmap.row(0), heightA * bitmap.bytesPerRow(), 0);
  return bitmap;
}

// The rows of a gray bitmap: '#' where it is not 0.
std::vector<std::string> shapeOf(const egr_Bitmap& bitmapA) {
  std::vector<std::string> rows;
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    rows.emplace_back();
    for (int32 x = 0; x < bitmapA.width(); ++x) rows.back() += bitmapA.pixel(x, y) ? '#' : '.';
  }
  return rows;
}

std::vector<int32> rowOf(const egr_Bitmap& bitmapA, int32 yA) {
  std::vector<int32> pixels;
  for (int32 x = 0; x < bitmapA.width(); ++x) pixels.push_back(bitmapA.pixel(x, yA));
  return pixels;
}

class Random {
 public:
  int32 operator()(int32 minA, int32 maxA) {
    seedE = ebs_randomInt(seedE);
    // The shift leaves 24 bits, so the number is not negative as an int32 and neither is the
    // remainder. Both limits can occur: for -5 and 30 the remainder of 36 runs from 0 to 35. maxA
    // must not be less than minA.
    return minA + int32(seedE >> 8) % (maxA - minA + 1);
  }

 private:
  uint32 seedE = 1;
};

using Shape = void (egr_Bitmap::*)(int32, int32, int32, int32, uint32);

TEST(BitmapDrawing, DrawsShapes) {
  egr_Bitmap bitmap = blank(egr_BYTE_GRAY, 11, 4);
  bitmap.drawLine(0, 0, 10, 3, 1);
  // The slope is 0.3: column 4 gives 1.2 and row 1, column 5 gives 1.5 and row 2.
  EXPECT_THAT(shapeOf(bitmap), ElementsAre("##.........", "..###......", ".....####..", ".........##"));
  bitmap = blank(egr_BYTE_GRAY, 5, 4);
  bitmap.drawRect(1, 0, 4, 3, 1);
  bitmap.drawPixel(0, 3, 1);
  EXPECT_THAT(shapeOf(bitmap), ElementsAre(".####", ".#..#", ".####", "#...."));

  // Ovals are ellipses, within a pixel.
  for (const auto& [width, height] : {std::pair(40, 40), std::pair(41, 23), std::pair(16, 39), std::pair(90, 31)}) {
    egr_Bitmap filled = blank(egr_BYTE_GRAY, width, height), outline = filled;
    filled.fillOval(0, 0, width, height, 1);
    outline.drawOval(0, 0, width, height, 1);
    const auto isWithin = [&, width = width, height = height](int32 x, int32 y, double margin) {
      // Tests the centre of the pixel against an ellipse whose radii are changed by margin. At a
      // width of 40 the centre of column 0 is 19.5 from the middle: inside a radius of 20, but
      // outside one of 19.
      return std::hypot((x + 0.5 - width / 2.0) / (width / 2.0 + margin),
                        (y + 0.5 - height / 2.0) / (height / 2.0 + margin)) <= 1;
    };
    for (int32 y = 0; y < height; ++y) {
      for (int32 x = 0; x < width; ++x) {
        SCOPED_TRACE(testing::Message() << x << ", " << y << " in " << width << " x " << height);
        // The pixel is 0 or 1 and compares with a bool: what lies inside the smaller ellipse must
        // be filled, and what is filled must lie inside the larger one.
        EXPECT_GE(filled.pixel(x, y), isWithin(x, y, -1));
        EXPECT_LE(filled.pixel(x, y), isWithin(x, y, 1));
        EXPECT_LE(outline.pixel(x, y), isWithin(x, y, 1) && !isWithin(x, y, -2));
      }
    }
  }
}

// Shapes with a clip rectangle are parts of the same shapes on a larger bitmap.
TEST(BitmapDrawing, ChangesNothingOutsideTheClipRectangle) {
  constexpr Shape kShapes[] = {&egr_Bitmap::drawLine, &egr_Bitmap::drawRect, &egr_Bitmap::fillRect,
                               &egr_Bitmap::drawOval, &egr_Bitmap::fillOval};
  // Wide enough that no shape reaches the edge of the large bitmap: columns and rows start at -50
  // or later and end before 100, which becomes 50 to 200 there.
  constexpr int32 kMargin = 100;
  Random random;
  for (int32 round = 0; round < 2000; ++round) {
    const egr_PixelType type = egr_PixelType(random(egr_BYTE_GRAY, egr_LONG_ARGB));
    egr_Bitmap bitmap = blank(type, 30, 20), large = blank(type, 30 + 2 * kMargin, 20 + 2 * kMargin);
    const int32 left = random(-5, 30), top = random(-5, 20);
    // One round in four keeps the whole bitmap visible. As 4 and 5 have no common factor, each
    // shape is met with and without a clip rectangle of its own.
    if (round % 4 > 0) bitmap.clipRect({left, top, left + random(0, 30), top + random(0, 20)});
    const Shape shape = kShapes[round % 5];
    const int32 x = random(-50, 50), y = random(-50, 50), a = random(-5, 50), b = random(-5, 50);
    // A line takes a second point, which has to move along with the first, while the other shapes
    // take a size.
    const int32 shift = shape == &egr_Bitmap::drawLine ? kMargin : 0;
    (bitmap.*shape)(x, y, a, b, 77);
    (large.*shape)(x + kMargin, y + kMargin, a + shift, b + shift, 77);
    for (int32 row = 0; row < 20; ++row) {
      for (int32 column = 0; column < 30; ++column) {
        const bool isShown = bitmap.clipRect().inside(column, row);
        ASSERT_EQ(bitmap.pixel(column, row), isShown ? large.pixel(column + kMargin, row + kMargin) : 0)
            << "shape " << round % 5 << " ( " << x << ", " << y << ", " << a << ", " << b << " ) at " << column << ", "
            << row;
      }
    }
  }
  // The greatest numbers, and a bitmap without pixels.
  egr_Bitmap bitmap = blank(egr_LONG_RGB, 3, 3), empty;
  // Nothing is compared here, the calls just have to return. The line across the full range of
  // int32 does so because its loop covers no more than the three visible columns.
  for (const Shape shape : {&egr_Bitmap::drawLine, &egr_Bitmap::drawRect, &egr_Bitmap::fillRect}) {
    (bitmap.*shape)(INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX, 1);
    (bitmap.*shape)(INT32_MAX, INT32_MAX, INT32_MAX, INT32_MIN, 1);
    (empty.*shape)(0, 0, 1, 1, 1);
  }
}

TEST(BitmapDrawing, MovesBlocks) {
  Random random;
  for (int32 round = 0; round < 500; ++round) {
    const egr_PixelType type = round % 2 ? egr_BYTE_GRAY : egr_SHORT_565_RGB;
    egr_Bitmap bitmap(type, 12, 9);
    // The values 1 to 108 are all different and fit into a byte, so a pixel taken from the wrong
    // place shows.
    for (int32 i = 0; i < 12 * 9; ++i) bitmap.setPixel(i % 12, i / 12, i + 1);
    const egr_Bitmap before = bitmap;
    // Arguments in braces are evaluated from left to right, which keeps the random sequence the
    // same with any compiler.
    bitmap.clipRect({random(0, 3), random(0, 3), random(6, 12), random(6, 9)});
    const int32 x = random(-3, 9), y = random(-3, 6), dx = random(-6, 6), dy = random(-6, 6);
    const ets_IntRect block{x, y, x + random(0, 9), y + random(0, 9)}, clip = bitmap.clipRect();
    bitmap.move(x, y, block.width(), block.height(), dx, dy);
    for (int32 row = 0; row < 9; ++row) {
      for (int32 column = 0; column < 12; ++column) {
        const int32 fromX = column - dx, fromY = row - dy;
        // A pixel changes only if it and its source are visible and the source is in the block.
        // Otherwise it keeps its value, also where the block has left.
        const bool isMoved = clip.inside(column, row) && clip.inside(fromX, fromY) && block.inside(fromX, fromY);
        ASSERT_EQ(bitmap.pixel(column, row), isMoved ? before.pixel(fromX, fromY) : before.pixel(column, row));
      }
    }
  }
}

TEST(BitmapDrawing, OnMasksOnlyWarns) {
  // Static, because the callback is a plain function pointer and its lambda can't capture
  // anything.
  static std::string warning;
  ert_setWarningCallback([](const char* text) { warning = text; });
  egr_Bitmap mask = blank(egr_BIT_MASK, 8, 8);
  const egr_Bitmap before = mask;
  mask.fillRect(0, 0, 8, 8, 1);
  EXPECT_EQ(warning,
            "void egr_Bitmap::fillRect( int32 xMinA, int32 yMinA, int32 widthA, int32 heightA, uint32 fillA ): drawing "
            "on 1 bit bitmaps not supported");
  mask.move(0, 0, 4, 4, 1, 1);
  EXPECT_THAT(warning, testing::EndsWith("moving on 1 bit bitmaps not supported"));
  ert_setWarningCallback(nullptr);
  EXPECT_EQ(mask, before);
}

TEST(BitmapDrawing, StretchesToTheNearestPixels) {
  egr_Bitmap gray(egr_BYTE_GRAY, 2, 2), colors = blank(egr_LONG_RGB, 6, 4);
  for (int32 i = 0; i < 4; ++i) gray.setPixel(i % 2, i / 2, i + 1);
  colors.clipRect({0, 0, 4, 4});
  // The scale comes from all four target columns, though the clip rectangle hides the last:
  // columns 1, 2 and 3 take source columns 0, 0 and 1. Row 1 still takes source row 0, and row 2
  // takes row 1.
  colors.stretch({1, 0, 5, 4}, gray, gray.rect());
  EXPECT_THAT(rowOf(colors, 1), ElementsAre(0, 0x10101, 0x10101, 0x20202, 0, 0));
  EXPECT_THAT(rowOf(colors, 2), ElementsAre(0, 0x30303, 0x30303, 0x40404, 0, 0));
  // Beyond the bitmaps there is nothing: the column that is left goes to the column that is left.
  gray.stretch({1, 0, 9, 2}, gray, {-5, 0, 1, 2});
  EXPECT_THAT(rowOf(gray, 1), ElementsAre(3, 3));

  constexpr struct {
    egr_PixelType from;
    uint32 pixel;
    egr_PixelType to;
    uint32 result;
  } kPixels[] = {
      {egr_BIT_MASK, 1, egr_BYTE_GRAY, 0xFF},
      {egr_BIT_MASK, 1, egr_SHORT_555_RGB, 0x7FFF},
      {egr_BIT_MASK, 1, egr_LONG_ARGB, 0xFF000000},
      {egr_BIT_MASK, 0, egr_LONG_ARGB, 0},
      {egr_BYTE_GRAY, 0x7F, egr_BIT_MASK, 0},
      {egr_BYTE_GRAY, 0x80, egr_BIT_MASK, 1},
      {egr_BYTE_GRAY, 0x9D, egr_LONG_ARGB, 0xFF9D9D9D},
      {egr_SHORT_555_RGB, 0x7E1F, egr_SHORT_565_RGB, 0xFC1F},
      {egr_SHORT_565_RGB, 0xFC3F, egr_SHORT_555_RGB, 0x7E1F},
      {egr_LONG_RGB, 0x00FF8040, egr_SHORT_555_RGB, 0x7E08},
      {egr_LONG_ARGB, 0x12345678, egr_LONG_RGB, 0x345678},
      {egr_LONG_ARGB, 0x12345678, egr_LONG_ARGB, 0x12345678},
      {egr_LONG_ARGB, 0x80000000, egr_BIT_MASK, 1},
  };
  for (const auto& [from, pixel, to, result] : kPixels) {
    egr_Bitmap source(from, 1, 1), target(to, 2, 1);
    source.setPixel(0, 0, pixel);
    target.stretch(target.rect(), source, source.rect());
    // Pixels of 16 bits are read with their sign, so 0xFC1F comes back negative and the expected
    // value needs the same cast.
    EXPECT_EQ(target.pixel(1, 0), egr_bitsPerPixel(to) == 16 ? int16(result) : int32(result))
        << egr_string(from).c_str() << " to " << egr_string(to).c_str();
  }
  EXPECT_EQ(ert_messageOf([&] { gray.stretch(gray.rect(), colors, colors.rect()); }),
            "ert_Error Cannot convert from egr_LONG_RGB to egr_BYTE_GRAY");
}

TEST(BitmapDrawing, StretchesByInterpolation) {
  egr_Bitmap gray(egr_BYTE_GRAY, 3, 1), wide(egr_BYTE_GRAY, 5, 2);
  for (int32 x = 0; x < 3; ++x) gray.setPixel(x, 0, 100 * x);
  wide.stretchBilinear(wide.rect(), gray, gray.rect());
  // Gray positions run from the first pixel to the last, here 0, 0.5, 1, 1.5 and 2. The single
  // source row serves both target rows.
  EXPECT_THAT(rowOf(wide, 1), ElementsAre(0, 50, 100, 150, 200));

  // Each channel by itself. Colours end before the last pixel.
  constexpr struct {
    egr_PixelType type;
    uint32 first, last, middle;
  } kTypes[] = {{egr_SHORT_555_RGB, 0x7C04, 0x0050, 0x402A},
                {egr_SHORT_565_RGB, 0x7804, 0x0050, 0x402A},
                {egr_LONG_RGB, 0x00FF0010, 0x00003020, 0x007F1818},
                {egr_LONG_ARGB, 0x80FF0010, 0x00003020, 0x407F1818}};
  for (const auto& [type, first, last, middle] : kTypes) {
    SCOPED_TRACE(egr_string(type).c_str());
    egr_Bitmap source(type, 2, 1), same(type, 2, 1), twice(type, 4, 1);
    source.setPixel(0, 0, first);
    source.setPixel(1, 0, last);
    same.stretchBilinear(same.rect(), source, source.rect());
    EXPECT_EQ(rowOf(same, 0), rowOf(source, 0));
    twice.stretchBilinear(twice.rect(), source, source.rect());
    EXPECT_EQ(twice.pixel(0, 0), source.pixel(0, 0));
    // Position 2 of 4 lies halfway. In 555 red 31 and 0 give 15.5, rounded to 16, green 0 and 2
    // give 1, blue 4 and 16 give 10: 0x402A. Channels of 8 bits are cut off instead, so 255 and 0
    // give 127.
    EXPECT_EQ(twice.pixel(2, 0), middle);
  }
  // From another layout.
  egr_Bitmap colors(egr_LONG_RGB, 6, 1);
  colors.stretchBilinear(colors.rect(), gray, gray.rect());
  // Column 3 of 6 is at 3 * 2 / 6 = 1, exactly on the gray pixel 100, which is 0x64.
  EXPECT_EQ(colors.pixel(3, 0), 0x646464);
  // The import before the interpolation refuses this, so the error is not the one that stretch()
  // throws.
  EXPECT_THROW(gray.stretchBilinear(gray.rect(), colors, colors.rect()), ert_NotImplementedError);
}

}  // namespace
