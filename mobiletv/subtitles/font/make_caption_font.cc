// Runs on the building machine: draws the font of EIA-608 captions and writes it as a source file.
//   make_caption_font OUTPUT FONT OTHER_FONT
// The other font has the characters that the first one lacks.

#include "mobiletv/drawing/font/font_file.h"
#include "mobiletv/subtitles/font/caption_characters.h"

int main(int count, char** arguments) {
  check(count == 4, "an output and two fonts are wanted");
  const FT_Face fonts[] = {open_font(arguments[2], 14, 10), open_font(arguments[3], 10, 10)};

  FILE* const output = fopen(arguments[1], "w");
  check(output, arguments[1]);
  fprintf(output, "#include \"mobiletv/subtitles/font/caption_font.h\"\nconst uint8_t font_codes[256][15] = {");
  for (const char16_t character : kCaptionCharacters) {
    uint8_t bits[15] = {};
    if (character) {
      const FT_Face font = fonts[FT_Get_Char_Index(fonts[0], character) == 0];
      const Bytes pixels = draw_character(font, character, {10, 12, 10}, FT_LOAD_TARGET_MONO);
      for (int i = 0; i < 120; ++i) bits[i / 8] |= (pixels[i] != 0) << i % 8;
    }
    fprintf(output, "\n{");
    for (const uint8_t byte : bits) fprintf(output, "%d,", byte);
    fprintf(output, "},");
  }
  fprintf(output, "};\n");
  check(fclose(output) == 0, "the output cannot be written");
}
