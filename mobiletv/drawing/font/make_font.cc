// Runs on the building machine: draws the font of the player's user interface with FreeType and writes it, in the
// format of ../font.h, as a source file.
//   make_font FONT OUTPUT

#include "mobiletv/drawing/font/font_file.h"

namespace {

constexpr int kWidth = 16, kHeight = 30, kBaseline = 24;
constexpr int kSize = 25;  // in pixels; as large as the cell allows
constexpr int kDeleteWidth = 7;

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

Bytes draw_code(FT_Face face, int code) {
  const bool empty =
      code == '\t' || code == '\n' || code == '\r' || (code >= 0x1C && code < ' ') || (code >= 0x80 && code < 0xA0);
  if (empty) return {};
  if (code == 0x7F) return draw_box(kDeleteWidth);
  return code < ' ' ? draw_box(kWidth) : with_few_levels(draw_character(face, code, {kWidth, kHeight, kBaseline}));
}

}  // namespace

int main(int count, char** arguments) {
  check(count == 3, "a font and an output are wanted");
  const FT_Face face = open_font(arguments[1], 0, kSize);
  FontFile font(kWidth, kHeight);
  for (int code = 0; code < 256; ++code) font.add(code, draw_code(face, code));
  font.write(arguments[2], "deffont", "mobiletv/drawing/font/deffont.h");
}
