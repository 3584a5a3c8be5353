// Runs on the building machine: draws the font of the player's user interface with FreeType and writes it, in the
// format of ../font.h, as a source file.
//   make_font FONT OUTPUT

#include <ft2build.h>
#include FT_FREETYPE_H
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <zlib.h>

#include <algorithm>
#include <string>
#include <vector>

namespace {

using Bytes = std::basic_string<uint8_t>;

constexpr int kWidth = 16, kHeight = 30;
constexpr int kSize = 25;      // in pixels; as large as the cell allows
constexpr int kBaseline = 24;  // the row below the one on which letters stand
constexpr int kDeleteWidth = 7;

// Few levels compress well. They lie closer at the dark end, for light text on a dark ground.
constexpr uint8_t kLevels[] = {0, 58, 102, 144, 182, 219, 255};

void check(bool good, const char* what) {
  if (good) return;
  fprintf(stderr, "make_font: %s\n", what);
  exit(1);
}

void put_le32(Bytes* bytes, uint32_t word) {
  for (int i = 0; i < 4; ++i) bytes->push_back(word >> 8 * i);
}

void put_number(Bytes* bytes, uint32_t number) {
  if (number >= 128) {
    for (int shift : {24, 16, 8}) bytes->push_back((number | 0x80000000) >> shift);
  }
  bytes->push_back(number);
}

// What control characters show.
Bytes draw_box(int width) {
  Bytes cell(width * kHeight, 0);
  for (int y = 6; y <= kBaseline; ++y) {
    for (int x = 1; x < width - 1; ++x) {
      if (y == 6 || y == kBaseline || x == 1 || x == width - 2) cell[y * width + x] = 255;
    }
  }
  return cell;
}

Bytes draw_character(FT_Face face, int code) {
  check(FT_Load_Char(face, code, FT_LOAD_RENDER) == 0, "a character cannot be drawn");
  const FT_GlyphSlot slot = face->glyph;
  const int left = (kWidth - static_cast<int>(slot->advance.x >> 6)) / 2 + slot->bitmap_left;
  const int top = kBaseline - slot->bitmap_top;
  const int columns = slot->bitmap.width, rows = slot->bitmap.rows;
  check(left >= 0 && top >= 0 && left + columns <= kWidth && top + rows <= kHeight, "a character is too large");
  Bytes cell(kWidth * kHeight, 0);
  for (int y = 0; y < rows; ++y) {
    for (int x = 0; x < columns; ++x) {
      const int coverage = slot->bitmap.buffer[y * slot->bitmap.pitch + x];
      cell[(top + y) * kWidth + left + x] = kLevels[(coverage * 6 + 127) / 255];
    }
  }
  return cell;
}

Bytes draw_code(FT_Face face, int code) {
  const bool empty =
      code == '\t' || code == '\n' || code == '\r' || (code >= 0x1C && code < ' ') || (code >= 0x80 && code < 0xA0);
  if (empty) return {};
  if (code == 0x7F) return draw_box(kDeleteWidth);
  return code < ' ' ? draw_box(kWidth) : draw_character(face, code);
}

}  // namespace

int main(int count, char** arguments) {
  check(count == 3, "a font and an output are wanted");
  FT_Library library;
  FT_Face face;
  check(FT_Init_FreeType(&library) == 0, "no FreeType");
  check(FT_New_Face(library, arguments[1], 0, &face) == 0, arguments[1]);
  FT_Set_Pixel_Sizes(face, 0, kSize);

  std::vector<Bytes> glyphs = {{}};
  Bytes table;
  for (int code = 0; code < 256; ++code) {
    const Bytes glyph = draw_code(face, code);
    const auto place = std::find(glyphs.begin(), glyphs.end(), glyph);
    put_le32(&table, place - glyphs.begin());
    if (place == glyphs.end()) glyphs.push_back(glyph);
  }

  Bytes font;
  put_le32(&font, kWidth);
  put_le32(&font, kHeight);
  put_number(&font, glyphs.size());
  for (const Bytes& glyph : glyphs) {
    put_number(&font, glyph.size() / kHeight);
    font += glyph;
  }
  font += table;
  uLongf size = compressBound(font.size());
  Bytes packed(size, 0);
  check(compress2(packed.data(), &size, font.data(), font.size(), 9) == Z_OK, "compression failed");

  FILE* output = fopen(arguments[2], "w");
  check(output, arguments[2]);
  fprintf(output, "#include \"mobiletv/drawing/font/deffont.h\"\nconst uint8_t deffont_data[] = {");
  for (uLongf i = 0; i < size; ++i) fprintf(output, "%s%d,", i % 32 ? "" : "\n", packed[i]);
  fprintf(output, "};\nconst int deffont_size = sizeof deffont_data;\n");
  check(fclose(output) == 0, "the output cannot be written");
}
