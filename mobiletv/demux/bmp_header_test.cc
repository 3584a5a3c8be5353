#include "mobiletv/demux/bmp_header.h"

#include <gtest/gtest.h>

#include <string>

#include "mobiletv/codec_base/codec_tags.h"

namespace {

std::string words(std::initializer_list<uint32_t> values) {
  std::string bytes;
  for (uint32_t value : values) bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
  return bytes;
}

TEST(BmpHeaderTest, FindsThePixelFormat) {
  struct Case {
    uint32_t size;
    int height;
    uint32_t bits, codec;
    std::string rest;
    uint32_t codec_id, format;
    int orientation;
  };
  for (const Case& c : {Case{40, -7, 16, 3, words({0xF800, 0x7E0, 0x1F}), CODEC_RAW_DIB, 0x5651022, 4},
                        {40, 7, 32, 3, words({0xFF, 0xFF00, 0xFF0000}), CODEC_RAW_DIB, PIX_RGBA, 0},
                        {40, 7, 16, 3, words({0xF, 0xF, 0xF}), CODEC_RAW_DIB, 0, 0},
                        {40, -7, 12, fourcc("I420"), "", CODEC_RAW, PIX_YUV420_COMPACT, 0},
                        {40, 7, 8, 0, words({0xFF000001, 0x112233}), CODEC_RAW_DIB, 0, 0},
                        {108, 7, 8, 0, std::string(68, 'x') + words({1, 0x112233}), CODEC_RAW_DIB, 0, 0},
                        {124, 7, 8, 1, std::string(84, 'x') + words({1, 0x112233}), CODEC_MSRLE, 0, 0}}) {
    const std::string header =
        words({c.size, 9, uint32_t(c.height), 1 | c.bits << 16, c.codec, 0, 0, 0, 0, 0}) + c.rest;
    MemInStream input(header.data(), header.size());
    CodecContext stream;
    get_bmp_header(input, stream, header.size());
    EXPECT_EQ(stream.codec_id, c.codec_id);
    EXPECT_EQ(stream.pix_fmt2, c.format);
    EXPECT_EQ(stream.orientation, c.orientation);
    EXPECT_EQ(stream.height, 7);
    ASSERT_EQ(bool(stream.palette), c.bits == 8);
    EXPECT_TRUE(!stream.palette || stream.palette[1] == 0x112233);
    EXPECT_EQ(input.position(), int64_t(header.size()));
  }
}

}  // namespace
