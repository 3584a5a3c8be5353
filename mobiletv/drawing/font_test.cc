#include "mobiletv/drawing/font.h"

#include <gtest/gtest.h>
#include <string.h>
#include <zlib.h>

#include <vector>

#include "mobiletv/drawing/font/deffont.h"

namespace {

using Bytes = std::vector<uint8_t>;

void put_le32(Bytes* bytes, uint32_t word) {
  for (int i = 0; i < 4; ++i) bytes->push_back(word >> 8 * i);
}

// A gzip member with all optional fields, or a zlib stream.
Bytes pack(const Bytes& data, bool gzip) {
  z_stream stream = {};
  EXPECT_EQ(Z_OK, deflateInit2(&stream, 9, Z_DEFLATED, gzip ? 31 : 15, 8, Z_DEFAULT_STRATEGY));
  Bytef extra[] = "extra", name[] = "name", comment[] = "comment";
  gz_header header = {};
  header.extra = extra;
  header.extra_len = sizeof extra;
  header.name = name;
  header.comment = comment;
  header.hcrc = 1;
  if (gzip) deflateSetHeader(&stream, &header);
  Bytes packed(deflateBound(&stream, data.size()));
  stream.next_in = const_cast<Bytef*>(data.data());
  stream.avail_in = data.size();
  stream.next_out = packed.data();
  stream.avail_out = packed.size();
  EXPECT_EQ(Z_STREAM_END, deflate(&stream, Z_FINISH));
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

TEST(Font, InterfaceFontIsWhatItsDataSay) {
  Bytes data(100000);
  uLongf size = data.size();
  ASSERT_EQ(Z_OK, uncompress(data.data(), &size, deffont_data, deffont_size));
  ASSERT_EQ(92638u, size);
  const Bytes head = {16, 0, 0, 0, 30, 0, 0, 0, 128, 0, 0, 192};
  ASSERT_TRUE(std::equal(head.begin(), head.end(), data.begin()));
  std::vector<const uint8_t*> glyphs;
  const uint8_t* place = data.data() + head.size();
  for (int i = 0; i < 192; ++i) {
    glyphs.push_back(place);
    place += 1 + *place * 30;
  }

  const Font2& font = interface_font();
  EXPECT_EQ(16, font.char_width());
  EXPECT_EQ(30, font.height());
  for (int code = 0; code < 65536; ++code) {
    const bool empty = code == '\t' || code == '\n' || code == '\r' || (code >= 0x1C && code < 0x20) ||
                       (code >= 0x80 && code < 0xA0) || code > 0xFF;
    const Font2::Glyph& glyph = font.glyph(code);
    ASSERT_EQ(empty ? 0 : code == 0x7F ? 7 : 16, glyph.width) << code;
    if (empty) continue;
    const uint8_t* expected = glyphs[place[4 * code]];
    ASSERT_EQ(*expected, glyph.width);
    ASSERT_EQ(0, memcmp(expected + 1, glyph.coverage.get(), glyph.width * 30)) << code;
  }
}

TEST(Font, LoadsOtherFontsInItsPlace) {
  // Glyph 1 is 200 pixels wide, so that its width takes four bytes. The last units get glyphs that don't exist.
  Bytes data;
  put_le32(&data, 8);
  put_le32(&data, 2);
  data.insert(data.end(), {2, 0, 128, 0, 0, 200});
  for (int i = 0; i < 400; ++i) data.push_back(i);
  for (int i = 0; i < 65536; ++i) put_le32(&data, i < 65000 ? i % 2 : i);

  for (bool gzip : {false, true}) {
    const Bytes packed = pack(data, gzip);
    Font2 font(deffont_data, deffont_size);
    font.load_zlib(packed.data(), packed.size());
    EXPECT_EQ(2, font.height());
    EXPECT_EQ(0, font.glyph(64998).width);
    ASSERT_EQ(200, font.glyph(64999).width);
    EXPECT_EQ(399 & 255, font.glyph(64999).coverage.get()[399]);
    EXPECT_EQ(0, font.glyph(65535).width);
    // Cut off within the glyphs.
    const Bytes cut = pack({data.begin(), data.begin() + 100}, gzip);
    font.load_zlib(cut.data(), cut.size());
    EXPECT_EQ(0, font.glyph(1).width);
  }
}

}  // namespace
