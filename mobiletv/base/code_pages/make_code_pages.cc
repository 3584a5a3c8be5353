// Writes the player's double-byte code pages as C++ source to standard output, from the C library's conversions.

#include <iconv.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <zlib.h>

#include <vector>

namespace {

struct Page {
  const char* name;
  const char* encoding;
  int first_lead, last_lead;
  int gap_lead, gap_end;  // leads of single bytes in between
  int first_trail, last_trail;
  int gap_trail, trail_end;
};

constexpr Page kPages[] = {
    {"ShiftJis", "CP932", 0x81, 0xFC, 0xA0, 0xE0, 0x40, 0xFC, 0x7F, 0x80},
    {"Gbk", "CP936", 0x81, 0xFE, 0, 0, 0x40, 0xFE, 0, 0},
    {"Big5", "CP950", 0xA1, 0xFE, 0, 0, 0x40, 0xFE, 0x7F, 0xA1},
};

[[noreturn]] void fail(const char* what) {
  fprintf(stderr, "make_code_pages: %s\n", what);
  exit(1);
}

// The character of a code, or U+FFFD: codes that are not assigned must not end a text as 0 would.
uint16_t convert(iconv_t converter, int lead, int trail) {
  char code[] = {static_cast<char>(lead), static_cast<char>(trail)};
  uint8_t unit[4];
  char *from = code, *to = reinterpret_cast<char*>(unit);
  size_t from_left = sizeof code, to_left = sizeof unit;
  iconv(converter, nullptr, nullptr, nullptr, nullptr);
  const bool converted = iconv(converter, &from, &from_left, &to, &to_left) != static_cast<size_t>(-1);
  return converted && from_left == 0 && to_left == 2 ? unit[0] | unit[1] << 8 : 0xFFFD;
}

}  // namespace

int main() {
  puts("#include \"mobiletv/base/code_pages/packed_code_page.h\"");
  for (const Page& page : kPages) {
    const iconv_t converter = iconv_open("UTF-16LE", page.encoding);
    if (converter == reinterpret_cast<iconv_t>(-1)) fail("the C library lacks a code page");
    std::vector<uint8_t> differences;
    uint16_t previous = 0;
    for (int code = 0; code < 65536; ++code) {
      const int lead = code >> 8, trail = code & 0xFF;
      const bool valid = lead >= page.first_lead && lead <= page.last_lead &&
                         !(lead >= page.gap_lead && lead < page.gap_end) && trail >= page.first_trail &&
                         trail <= page.last_trail && !(trail >= page.gap_trail && trail < page.trail_end);
      const uint16_t unit = valid ? convert(converter, lead, trail) : 0;
      const uint16_t difference = unit - previous;
      differences.push_back(difference & 0xFF);
      differences.push_back(difference >> 8);
      previous = unit;
    }
    iconv_close(converter);
    uLongf size = compressBound(differences.size());
    std::vector<uint8_t> packed(size);
    if (compress2(packed.data(), &size, differences.data(), differences.size(), 9) != Z_OK) fail("compression failed");
    printf("static const uint8_t k%s[] = {", page.name);
    for (uLongf i = 0; i < size; ++i) printf("%s%d,", i % 32 ? "" : "\n", packed[i]);
    printf("};\nconst PackedCodePage kPacked%s = {k%s, sizeof k%s};\n", page.name, page.name, page.name);
  }
}
