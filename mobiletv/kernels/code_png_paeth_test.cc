#include "mobiletv/kernels/code_png_paeth.h"

#include <png.h>
#include <zlib.h>

#include "mobiletv/codegen/kernel_testing.h"

namespace {

constexpr int kWidth = 33, kHeight = 9;

// The filtered lines of a picture that libpng writes with filter type 4 alone.
std::vector<uint8_t> filter_by_libpng(const TestBlock& pixels, int bits, int color_type, int row_bytes) {
  std::vector<uint8_t> file;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_set_write_fn(
      png, &file,
      [](png_structp png, png_bytep data, size_t size) {
        auto& file = *static_cast<std::vector<uint8_t>*>(png_get_io_ptr(png));
        file.insert(file.end(), data, data + size);
      },
      nullptr);
  png_set_IHDR(png, info, kWidth, kHeight, bits, color_type, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
               PNG_FILTER_TYPE_BASE);
  png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_PAETH);
  png_write_info(png, info);
  for (int y = 0; y < kHeight; ++y) png_write_row(png, pixels.data() + y * row_bytes);
  png_write_end(png, info);
  png_destroy_write_struct(&png, &info);

  // The only chunk of image data follows the signature and the header.
  const uint8_t* chunk = file.data() + 8 + 25;
  EXPECT_EQ(0, memcmp(chunk + 4, "IDAT", 4));
  std::vector<uint8_t> lines((row_bytes + 1) * kHeight);
  uLongf size = lines.size();
  EXPECT_EQ(Z_OK, uncompress(lines.data(), &size, chunk + 8, chunk[2] << 8 | chunk[3]));
  EXPECT_EQ(lines.size(), size);
  return lines;
}

TEST(CodePngPaeth, RestoresWhatLibpngFiltered) {
  struct {
    int bits, color_type, bpp;
  } const kCases[] = {{8, PNG_COLOR_TYPE_GRAY, 1}, {8, PNG_COLOR_TYPE_GRAY_ALPHA, 2}, {8, PNG_COLOR_TYPE_RGB, 3},
                      {8, PNG_COLOR_TYPE_RGBA, 4}, {16, PNG_COLOR_TYPE_RGB, 6},       {16, PNG_COLOR_TYPE_RGBA, 8},
                      {1, PNG_COLOR_TYPE_GRAY, 1}};
  for (const auto& [bits, color_type, bpp] : kCases) {
    const int row_bytes = bits == 1 ? (kWidth + 7) / 8 : kWidth * bpp;
    TestBlock pixels(row_bytes * kHeight, bpp);
    for (size_t i = 0; i < pixels.size(); i += 2) pixels.data()[i] /= 32;  // neighbours that are alike meet all cases
    if (bits == 1) {
      for (int y = 0; y < kHeight; ++y) pixels.data()[y * row_bytes + row_bytes - 1] &= 0x80;
    }
    const std::vector<uint8_t> lines = filter_by_libpng(pixels, bits, color_type, row_bytes);
    on_each_processor([&] {
      PngPaethKernel kernel;
      code_build_png_paeth(kernel, bpp, row_bytes);
      TestBlock restored(pixels);
      for (int y = 1; y < kHeight; ++y) {
        uint8_t* row = restored.data() + y * row_bytes;
        memcpy(row, lines.data() + y * (row_bytes + 1) + 1, row_bytes);
        ASSERT_EQ(4, lines[y * (row_bytes + 1)]);
        for (int i = 0; i < bpp; ++i) row[i] += row[i - row_bytes];
        run_checked(kernel, row + bpp);
      }
      EXPECT_TRUE(restored.same_as(pixels)) << "bytes per pixel " << bpp;
    });
  }
}

TEST(CodePngPaeth, LeavesLinesOfOnePixel) {
  PngPaethKernel kernel;
  code_build_png_paeth(kernel, 4, 4);
  TestBlock lines(16), expected(lines);
  run_checked(kernel, lines.data() + 8);
  EXPECT_TRUE(lines.same_as(expected));
}

}  // namespace
