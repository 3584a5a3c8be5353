// Runs on the building machine: draws the glyphs of font.h with FreeType and writes them as the source file that the
// font is unpacked from.
//   make_font ASCII-FONT WIDE-FONT OUTPUT
//
// All pixels of all glyphs follow each other, row by row, as runs of one byte (run-length coding): bit 7 is the pixel,
// bits 0 to 6 are the length. A zero byte ends them.

#include <ft2build.h>
#include FT_FREETYPE_H
#include <iconv.h>
#include <stdio.h>
#include <stdlib.h>

#include <vector>

#include "../font.h"

namespace {

using namespace graphics;

constexpr int kAsciiSize = 29, kWideSize = 28;  // in pixels; as large as their cells allow
constexpr int kBaseline = 27;                   // the row on which letters stand: tails need the rows below

void Check(bool good, const char* what) {
  if (good) return;
  fprintf(stderr, "make_font: %s\n", what);
  exit(1);
}

std::vector<uint32_t> CodePoints() {
  std::vector<uint32_t> result;
  for (uint32_t code = ' '; code <= '~'; ++code) result.push_back(code);
  const iconv_t converter = iconv_open("UCS-4LE", "GB2312");
  Check(converter != reinterpret_cast<iconv_t>(-1), "no conversion from GB2312");
  for (int row = 1; row <= 87; ++row) {
    for (int cell = 1; cell <= 94; ++cell) {
      char code[2] = {static_cast<char>(0xA0 + row), static_cast<char>(0xA0 + cell)};
      uint32_t code_point;
      char *from = code, *to = reinterpret_cast<char*>(&code_point);
      size_t from_left = sizeof code, to_left = sizeof code_point;
      if (iconv(converter, &from, &from_left, &to, &to_left) == 0) result.push_back(code_point);
    }
  }
  iconv_close(converter);
  return result;
}

class Face {
 public:
  Face(FT_Library library, const char* path, int size, int width) : width_(width) {
    Check(FT_New_Face(library, path, 0, &face_) == 0, path);
    FT_Set_Pixel_Sizes(face_, 0, size);
  }

  // Appends the cell of one character, which stands in its middle.
  void Draw(uint32_t code_point, std::vector<bool>* pixels) {
    const FT_UInt glyph = FT_Get_Char_Index(face_, code_point);
    Check(glyph != 0, "a character is missing from its font");
    Check(FT_Load_Glyph(face_, glyph, FT_LOAD_RENDER | FT_LOAD_TARGET_MONO) == 0, "a character cannot be drawn");
    const FT_GlyphSlot slot = face_->glyph;
    const int left = (width_ - static_cast<int>(slot->advance.x >> 6)) / 2 + slot->bitmap_left;
    const int top = kBaseline - slot->bitmap_top;
    for (int y = 0; y < kGlyphHeight; ++y) {
      for (int x = 0; x < width_; ++x) {
        const unsigned column = x - left, row = y - top;
        const bool inside = column < slot->bitmap.width && row < slot->bitmap.rows;
        pixels->push_back(inside && slot->bitmap.buffer[row * slot->bitmap.pitch + column / 8] >> (7 - column % 8) & 1);
      }
    }
  }

 private:
  FT_Face face_;
  int width_;
};

}  // namespace

int main(int count, char** arguments) {
  Check(count == 4, "two fonts and an output are wanted");
  FT_Library library;
  Check(FT_Init_FreeType(&library) == 0, "no FreeType");
  Face ascii(library, arguments[1], kAsciiSize, kAsciiWidth), wide(library, arguments[2], kWideSize, kWideWidth);
  const std::vector<uint32_t> code_points = CodePoints();
  Check(code_points.size() == kGlyphs, "GB2312 has another number of characters");
  std::vector<bool> pixels;
  for (uint32_t code_point : code_points) (code_point < 128 ? ascii : wide).Draw(code_point, &pixels);

  FILE* output = fopen(arguments[3], "w");
  Check(output, arguments[3]);
  fprintf(output, "#include <stdint.h>\nnamespace graphics {\nextern const uint32_t font_code_points[] = {");
  for (uint32_t code_point : code_points) fprintf(output, "%u,", code_point);
  fprintf(output, "};\nextern const uint8_t font_runs[] = {");
  for (size_t start = 0, end; start < pixels.size(); start = end) {
    for (end = start + 1; end < pixels.size() && end - start < 127 && pixels[end] == pixels[start];) ++end;
    fprintf(output, "%d,", static_cast<int>(pixels[start] * 128 + (end - start)));
  }
  fprintf(output, "0};\n}  // namespace graphics\n");
  Check(fclose(output) == 0, "the output cannot be written");
}
