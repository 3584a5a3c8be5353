#pragma once

// For programs of the building machine that draw fonts: writes a font in the format of ../font.h as a source file.

#include <ft2build.h>
#include FT_FREETYPE_H
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <zlib.h>

#include <algorithm>
#include <map>
#include <string>

using Bytes = std::basic_string<uint8_t>;

inline void check(bool good, const char* what) {
  if (good) return;
  fprintf(stderr, "making a font: %s\n", what);
  exit(1);
}

inline FT_Face open_font(const char* path, int width, int height) {
  FT_Library library;
  FT_Face face;
  check(FT_Init_FreeType(&library) == 0, "no FreeType");
  check(FT_New_Face(library, path, 0, &face) == 0, path);
  FT_Set_Pixel_Sizes(face, width, height);
  return face;
}

// Where characters stand: in the middle of a cell, on the row above `baseline`.
struct GlyphCell {
  int width, height, baseline;
};

// The character's coverage, 0 to 255, row by row. What doesn't fit into the cell is cut off.
inline Bytes draw_character(FT_Face face, char32_t character, const GlyphCell& cell, int load_flags = FT_LOAD_DEFAULT) {
  check(FT_Load_Char(face, character, load_flags | FT_LOAD_RENDER) == 0, "a character cannot be drawn");
  const FT_GlyphSlot slot = face->glyph;
  const FT_Bitmap& bitmap = slot->bitmap;
  const int left = (cell.width - static_cast<int>(slot->advance.x >> 6)) / 2 + slot->bitmap_left;
  const int top = cell.baseline - slot->bitmap_top;
  Bytes pixels(cell.width * cell.height, 0);
  for (int y = std::max(0, -top); y < std::min<int>(bitmap.rows, cell.height - top); ++y) {
    const uint8_t* const row = bitmap.buffer + y * bitmap.pitch;
    for (int x = std::max(0, -left); x < std::min<int>(bitmap.width, cell.width - left); ++x) {
      const bool bits = bitmap.pixel_mode == FT_PIXEL_MODE_MONO;
      pixels[(top + y) * cell.width + left + x] = bits ? (row[x / 8] << x % 8 & 0x80 ? 255 : 0) : row[x];
    }
  }
  return pixels;
}

// Few levels compress well. They lie closer at the dark end, for light text on a dark ground.
inline Bytes with_few_levels(Bytes pixels) {
  constexpr uint8_t kLevels[] = {0, 58, 102, 144, 182, 219, 255};
  for (uint8_t& coverage : pixels) coverage = kLevels[(coverage * 6 + 127) / 255];
  return pixels;
}

class FontFile {
 public:
  FontFile(int char_width, int height) : height_(height) {
    put_le32(&head_, char_width);
    put_le32(&head_, height);
  }

  // The coverage of a character, row by row. Codes come in ascending order; equal glyphs are stored once.
  void add(char16_t code, const Bytes& glyph) {
    const auto [place, is_new] = numbers_.insert({glyph, numbers_.size()});
    if (is_new) {
      put_number(&glyphs_, glyph.size() / height_);
      glyphs_ += glyph;
    }
    table_.resize(4 * code);
    put_le32(&table_, place->second);
  }

  // Writes `const uint8_t NAME_data[]` and `const int NAME_size`, which the header declares.
  void write(const char* path, const std::string& name, const char* header) const {
    Bytes font = head_;
    put_number(&font, numbers_.size());
    font += glyphs_ + table_;
    uLongf size = compressBound(font.size());
    Bytes packed(size, 0);
    check(compress2(packed.data(), &size, font.data(), font.size(), 9) == Z_OK, "compression failed");

    FILE* const output = fopen(path, "w");
    check(output, path);
    fprintf(output, "#include \"%s\"\nconst uint8_t %s_data[] = {", header, name.c_str());
    for (uLongf i = 0; i < size; ++i) fprintf(output, "%s%d,", i % 32 ? "" : "\n", packed[i]);
    fprintf(output, "};\nconst int %s_size = sizeof %s_data;\n", name.c_str(), name.c_str());
    check(fclose(output) == 0, "the output cannot be written");
  }

 private:
  static void put_le32(Bytes* bytes, uint32_t word) {
    for (int i = 0; i < 4; ++i) bytes->push_back(word >> 8 * i);
  }
  static void put_number(Bytes* bytes, uint32_t number) {
    if (number >= 128) {
      for (int shift : {24, 16, 8}) bytes->push_back((number | 0x80000000) >> shift);
    }
    bytes->push_back(number);
  }

  const int height_;
  Bytes head_, table_;
  Bytes glyphs_ = {0};                        // the empty one
  std::map<Bytes, int> numbers_ = {{{}, 0}};  // of the glyphs
};
