/*
 * Tests how a bitmap lays out its rows, behaves when memory runs out, converts pixels on import
 * and is written to and read from streams. Tables list the conversions, with expected pixels as
 * signed numbers. The replaced operator new[] below refuses blocks above memoryLimit, a global
 * that a test lowers and has to restore itself.
 */
#include "images/egr/Bitmap.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/egr/Graphics.h"
#include "images/egr/Library.h"

namespace {

using testing::HasSubstr;

// What one block of memory may take.
size_t memoryLimit = SIZE_MAX;

}  // namespace

// Replaces the non-throwing new[] of the whole program, so it must stand outside the unnamed
// namespace. The throwing form is unaffected by the limit.
void* operator new[](size_t sizeA, const std::nothrow_t&) noexcept {
  return sizeA <= memoryLimit ? ::operator new[](sizeA) : nullptr;
}

namespace {

// The fixture is constructed anew for each test, so egr_initLib() has to bear repeated calls.
class Bitmap : public testing::Test {
 protected:
  Bitmap() { egr_initLib(); }
};

TEST_F(Bitmap, LaysOutItsRows) {
  constexpr struct {
    egr_PixelType type;
    int32 width, exponent, bytesPerRow;
  } kRows[] = {{egr_BYTE_GRAY, 3, 2, 4}, {egr_BIT_MASK, 3, 2, 4},      {egr_BIT_MASK, 33, 0, 5},
               {egr_LONG_RGB, 3, 0, 12}, {egr_SHORT_565_RGB, 3, 0, 6}, {egr_SHORT_555_RGB, 3, 3, 8}};
  for (const auto& [type, width, exponent, bytesPerRow] : kRows) {
    // Rows are padded to a multiple of 2 to the power of exponent bytes: three 16 bit pixels take
    // 6 bytes, and 8 with an exponent of 3.
    EXPECT_EQ(egr_Bitmap(type, width, 2, exponent).bytesPerRow(), bytesPerRow) << egr_string(type).c_str();
  }
  egr_Bitmap bitmap(egr_BIT_MASK, 10, 2);
  bitmap.setPixel(9, 1, 1);
  // The leftmost pixel is the highest bit, so pixel 9 is the second bit of byte 1.
  EXPECT_EQ(bitmap.row(1)[1], 0x40);
  // A negative width, and sizes whose bytes exceed the range of int32.
  for (const auto& [width, height] : {std::pair(-1, 1), std::pair(65536, 65536), std::pair(1, INT32_MAX)}) {
    EXPECT_THROW(bitmap.create(egr_LONG_RGB, width, height), ert_RangeError);
  }
  EXPECT_EQ(bitmap.pixel(9, 1), 1);  // unchanged
}

TEST_F(Bitmap, IsEmptyWithoutMemory) {
  const egr_Bitmap large(egr_LONG_RGB, 100, 100);
  egr_Bitmap sized(egr_LONG_RGB, 2, 2), copied = sized;
  // Enough for the 16 bytes of the small bitmaps, too little for the 40000 of the large one, which
  // was made before.
  memoryLimit = 1000;
  EXPECT_THROW(sized.create(egr_LONG_RGB, 100, 100), ert_Error);
  EXPECT_THROW(copied = large, ert_Error);
  // Restored before the expectations, as the limit holds for all later tests too.
  memoryLimit = SIZE_MAX;
  for (egr_Bitmap* bitmap : {&sized, &copied}) {
    // The old pixels are gone after a failed allocation, unlike after the ert_RangeError above.
    // Drawing must then do nothing.
    EXPECT_TRUE(bitmap->rect().isEmpty());
    bitmap->drawPixel(1, 1, 0xFF0000);
  }
}

TEST_F(Bitmap, ConvertsPixels) {
  constexpr struct {
    egr_PixelType from;
    uint32 pixel;
    egr_PixelType to;
    bool alpha;
    int32 result;
  } kPixels[] = {
      {egr_BIT_MASK, 1, egr_SHORT_565_RGB, false, -1},
      {egr_BIT_MASK, 1, egr_LONG_RGB, false, 0xFFFFFF},
      {egr_BYTE_GRAY, 0x9D, egr_LONG_RGB, false, 0x9D9D9D},
      {egr_BYTE_GRAY, 0x9D, egr_SHORT_565_RGB, false, int16(0x9CF3)},
      {egr_BYTE_GRAY, 2, egr_BIT_MASK, false, 1},
      {egr_SHORT_555_RGB, 0x7C1F, egr_LONG_RGB, false, 0xF800F8},
      {egr_SHORT_565_RGB, 0x07E0, egr_LONG_RGB, false, 0x00FC00},
      {egr_LONG_RGB, 0xFF8000, egr_SHORT_565_RGB, false, int16(0xFC00)},
      {egr_LONG_ARGB, 0x12345678, egr_LONG_RGB, false, 0x12345678},
      {egr_LONG_ARGB, 0x12345678, egr_LONG_RGB, true, 0x121212},
      {egr_LONG_ARGB, 0x00FFFFFF, egr_BIT_MASK, true, 0},
      {egr_LONG_ARGB, 0x01000000, egr_BIT_MASK, true, 1},
  };
  for (const auto& [from, pixel, to, alpha, result] : kPixels) {
    egr_Bitmap source(from, 3, 2), target;
    source.setPixel(2, 1, pixel);
    target.import(source, to, 0, alpha);
    // Channels are shifted without filling the low bits, so 31 of 31 becomes 0xF8. With alpha, the
    // alpha channel becomes the gray value or the mask. Unlike in stretch(), gray 2 already sets a
    // mask.
    EXPECT_EQ(target.pixel(2, 1), result) << egr_string(from).c_str() << " to " << egr_string(to).c_str();
  }
  egr_Bitmap gray(egr_BYTE_GRAY, 1, 1), target;
  gray.setPixel(0, 0, 5);
  target.import(gray, egr_BYTE_GRAY, 2, false);
  EXPECT_EQ(target, gray);
  EXPECT_EQ(
      ert_messageOf([&] { target.import(egr_Bitmap(egr_LONG_ARGB, 1, 1), egr_BIT_MASK, 2, false); }),
      "ert_NotImplementedError import( const egr_Bitmap&, egr_PixelType, int32, bool ): conversion of bitmap from "
      "type 'egr_LONG_ARGB' to 'egr_BIT_MASK' not implemented");
}

TEST_F(Bitmap, IsStored) {
  ebs_testLibrary("egr");
  for (int32 type = egr_BIT_MASK; type <= egr_LONG_ARGB; ++type) {
    egr_BitmapObj bitmap;
    bitmap.create(egr_PixelType(type), 5, 3, 1);
    for (int32 y = 0; y < 3; ++y) {
      for (int32 x = 0; x < 5; ++x) bitmap.setPixel(x, y, 0x87F65432u * (y * 5 + x + 1));
    }
    ebs_testStreams(bitmap);
    EXPECT_EQ(*bitmap.clone(), bitmap);
  }
  egr_BitmapObj bitmap;
  bitmap.create(egr_SHORT_565_RGB, 1, 1);
  bitmap.setPixel(0, 0, 0xF800);
  // The array holds the pixel extended with its sign: 0xF800 becomes 0xFFFFF800, which is
  // 4294965248.
  EXPECT_EQ(ebs_streamOf(bitmap, esm_IO_TEXT),
            "egr_BitmapObj egr_Bitmap version = 1.00\nwidth =              1\nheight =             1\n"
            "pixel type =         egr_SHORT_565_RGB\nalignment exponent = 2\narray =              4294965248 \n");
  EXPECT_EQ(ebs_streamOf(bitmap, esm_IO_BMP).substr(0, 2), "BM");
  esm_OutMemStream refused(esm_IO_BINARY_4);
  // The stream must be refused before anything is written to it, hence the size of 0 afterwards.
  EXPECT_THROW(static_cast<ebs_Object&>(bitmap).write(refused), esm_Error);
  EXPECT_EQ(refused.size(), 0);
  // These pixels would need 5000 bytes for each of 40000 rows, but the data end after one number.
  EXPECT_THAT(ert_messageOf([] {
                ebs_objectFrom(
                    "egr_BitmapObj egr_Bitmap version = 1.00 width = 40000 height = 40000 "
                    "pixel type = egr_BIT_MASK alignment exponent = 2 array = 1");
              }),
              HasSubstr("the rest of the data holds no 40000 x 40000 pixels"));
  // Nobody goes through rows without pixels.
  const ebs_ObjectPtr flat = ebs_objectFrom(
      "egr_BitmapObj egr_Bitmap version = 1.00 width = 0 height = 2147483647 pixel type = egr_BYTE_GRAY "
      "alignment exponent = 2 array = ");
  // The height is stored as 2147483647 but read as 0, because the width is 0.
  EXPECT_EQ(dynamic_cast<egr_BitmapObj&>(*flat).height(), 0);
}

TEST_F(Bitmap, IsNoGraphics) {
  egr_GraphicsPtr graphics;
  EXPECT_EQ(ert_messageOf([&] { graphics = ebs_ObjectPtr().create(egr_BitmapObj::staticClassId()); }),
            "ert_Error egr_GraphicsPtr& egr_GraphicsPtr::operator=( const ebs_ObjectPtr& objectPtrA ): cannot convert "
            "class 'egr_BitmapObj*' to 'egr_Graphics*'");
}

}  // namespace
