#include "mobiletv/video/raw_codec.h"

#include <gtest/gtest.h>

#include <vector>

#include "mobiletv/codec_base/codec_tags.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

struct RawStream {
  const char* name;
  uint32_t codec_id;
  int bits;
  PixelFormat2 preset;
  bool palette;
  int width, height;

  int size;        // of a packet
  int planes[3];   // where they begin
  int linesize;    // of the first
  uint32_t found;  // pixel format
};

constexpr RawStream kStreams[] = {
    {"24 bits from the bottom", CODEC_RAW_DIB, 24, 0, false, 10, 2, 64, {32}, -32, PIX_RGB24},
    {"16 bits, odd width", CODEC_RAW_DIB, 16, 0, false, 3, 3, 24, {16}, -8, PIX_RGB555},
    {"palette, padded lines", CODEC_RAW_DIB, 8, 0, true, 5, 4, 32, {24}, -8, PIX_PALETTE},
    {"two pixels a byte", CODEC_RAW_DIB, 4, 0, true, 9, 2, 16, {8}, -8, 0x421},
    {"32 bits from the top", CODEC_RAW, 32, 0, false, 3, 2, 24, {0}, 12, PIX_RGB32},
    {"QuickTime, unpadded lines", CODEC_RAW, 24, PIX_RGB, false, 3, 2, 18, {0}, 9, PIX_RGB},
    {"planes", CODEC_RAW, 12, PIX_YUV420_COMPACT, false, 176, 144, 38016, {0, 25344, 31680}, 176, PIX_YUV420_COMPACT},
    {"V before U, odd height", CODEC_RAW, 12, 0x1110874, false, 4, 3, 20, {0, 16, 12}, 4, 0x1110874},
    {"U and V in turns", CODEC_RAW, 12, PIX_YUV420_TWO_PLANES, false, 4, 4, 24, {0, 16}, 4, PIX_YUV420_TWO_PLANES},
    {"planes in a Windows container",
     CODEC_RAW_DIB,
     12,
     PIX_YUV420_COMPACT,
     false,
     4,
     2,
     12,
     {0, 8, 10},
     4,
     PIX_YUV420_COMPACT},
};

const AVCodecInfo<Decoder> kDecoders[] = {
    {CODEC_RAW, create_codec<RawDecoder>}, {CODEC_RAW_DIB, create_codec<RawDecoder>}, {}};

// A stream's whole life.
TEST(RawDecoderTest, PicturesLieInTheirPacketsAndKeepTheirTimes) {
  const uint64_t free_before = free_pool_bytes();
  for (const RawStream& stream : kStreams) {
    SCOPED_TRACE(stream.name);
    CodecContext context;
    context.codec_id = stream.codec_id;
    context.bits_per_coded_sample = stream.bits;
    context.pix_fmt2 = stream.preset;
    if (stream.preset == PIX_RGB) context.codec_tag = fourcc("raw ");
    context.width = stream.width;
    context.height = stream.height;
    if (stream.palette) context.palette.reset(pool_array<uint32_t>(nullptr, 256));
    ASSERT_TRUE(avcodec_build(context, kDecoders));
    EXPECT_EQ(context.pix_fmt2, stream.found);

    PacketList packets;
    const std::vector<uint8_t> bytes(stream.size);
    for (int64_t time : {0, 40, 80}) packets.append(make_packet(bytes.data(), stream.size, time));
    packets.append(make_packet(bytes.data(), stream.size));
    for (const FFAVPacket& packet : packets) {
      EXPECT_EQ(avcodec_decode_frame(context, packet), 0);
      EXPECT_EQ(context.out_pts, packet.pts);
      EXPECT_EQ(context.out_linesize, stream.linesize);
      for (int i = 0; i < context.pix_fmt2.planes(); ++i) {
        EXPECT_EQ(context.out_data[i] - packet.data(), stream.planes[i]) << "plane " << i;
      }
      if (stream.palette) {
        EXPECT_EQ(context.out_data[1], reinterpret_cast<uint8_t*>(context.palette.get()));
      }
    }

    const PacketPtr cut = make_packet(bytes.data(), stream.size - 1, 120, 0);
    EXPECT_EQ(avcodec_decode_frame(context, *cut), -1);
    EXPECT_EQ(context.out_linesize, 0);
    EXPECT_EQ(context.error_count, 1);
    avcodec_flush(context);
    EXPECT_EQ(avcodec_decode_frame(context, *packets.first()), 0);
    EXPECT_EQ(context.error_count, 0);
    EXPECT_EQ(context.out_linesize, stream.linesize);
  }
  EXPECT_EQ(free_pool_bytes(), free_before);
}

TEST(RawDecoderTest, UnknownLayoutsAreRefused) {
  CodecContext context;
  context.codec_id = CODEC_RAW_DIB;
  context.bits_per_coded_sample = 8;  // without a palette
  EXPECT_FALSE(avcodec_build(context, kDecoders));
  EXPECT_EQ(context.decoder, nullptr);
}

}  // namespace
