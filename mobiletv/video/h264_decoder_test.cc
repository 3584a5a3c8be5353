#include "mobiletv/video/h264_decoder.h"

#include <set>

#include "mobiletv/video/h264_testing.h"

namespace {

struct Picture {
  int64_t time;
  int width, height;
  std::vector<uint8_t> samples;
  bool operator==(const Picture&) const = default;
};

Picture copy_picture(int64_t time, int width, int height, uint8_t* const* planes, const int* linesizes) {
  Picture picture = {time, width, height, {}};
  for (int i = 0; i < 3; ++i) {
    const int shift = i > 0;
    for (int y = 0; y < (height + shift) >> shift; ++y) {
      const uint8_t* const line = planes[i] + y * linesizes[i];
      picture.samples.insert(picture.samples.end(), line, line + ((width + shift) >> shift));
    }
  }
  return picture;
}

// What the library decodes into buffers of its own.
std::vector<Picture> decode_plainly(const std::vector<PacketPtr>& packets) {
  const AVCodec* const h264 = avcodec_find_decoder(AV_CODEC_ID_H264);
  AVCodecContext* codec = avcodec_alloc_context3(h264);
  codec->thread_count = 1;
  avcodec_open2(codec, h264, nullptr);
  AVPacket* packet = av_packet_alloc();
  AVFrame* frame = av_frame_alloc();
  std::vector<Picture> pictures;
  for (const PacketPtr& source : packets) {
    packet->data = source->data();
    packet->size = source->size;
    packet->pts = source->pts;
    EXPECT_EQ(avcodec_send_packet(codec, packet), 0);
    while (avcodec_receive_frame(codec, frame) == 0) {
      pictures.push_back(copy_picture(frame->pts, frame->width, frame->height, frame->data, frame->linesize));
    }
  }
  av_frame_free(&frame);
  av_packet_free(&packet);
  avcodec_free_context(&codec);
  return pictures;
}

class H264DecoderTest : public testing::Test {
 protected:
  H264DecoderTest() {
    context.codec_id = CODEC_H264;
    EXPECT_TRUE(bind_codec<H264DecoderFF>(context));
  }

  // Decodes the packet and adds what comes out.
  int decode(const FFAVPacket& packet) {
    const int result = avcodec_decode_frame(context, packet);
    if (context.out_linesize) {
      const int linesizes[] = {context.out_linesize, context.out_linesize, context.out_linesize};
      pictures.push_back(copy_picture(context.out_pts, context.width, context.height, context.out_data, linesizes));
    }
    return result;
  }

  CodecContext context;
  std::vector<Picture> pictures;
};

TEST_F(H264DecoderTest, PicturesAndTimesAreThoseOfTheLibrary) {
  for (const H264TestStream& stream : {H264TestStream{150, 118, 30, "slices=2"}, {96, 80, 12, "tff=1"}}) {
    SCOPED_TRACE(stream.width);
    avcodec_flush(context);
    pictures.clear();
    const std::vector<PacketPtr> packets = encode_h264(stream);
    ASSERT_EQ(packets.size(), size_t(stream.pictures));
    for (size_t i = 0; i < packets.size(); ++i) {
      EXPECT_EQ(decode(*packets[i]), 0);
      EXPECT_EQ(pictures.size(), i);  // one waits for B pictures
    }
    for (size_t i = 0; i < pictures.size(); ++i) EXPECT_EQ(pictures[i].time, int64_t(i) * 40);
    EXPECT_TRUE(pictures == decode_plainly(packets));
    EXPECT_EQ(context.width, stream.width);
    EXPECT_EQ(context.height, stream.height);
    EXPECT_EQ(context.sample_aspect_ratio.num * 3, context.sample_aspect_ratio.den * 4);
  }
}

TEST_F(H264DecoderTest, LatePicturesAreDecodedOnlyForOthers) {
  std::set<int64_t> references, shown;
  context.decode_late = true;
  for (const PacketPtr& packet : encode_h264({96, 80, 20})) {
    decode(*packet);
    // The first slice, behind parameter sets and remarks, tells how important the picture is.
    const uint8_t* unit = packet->data();
    while (!(unit[0] == 0 && unit[1] == 0 && unit[2] == 1 && ((unit[3] & 31) == 1 || (unit[3] & 31) == 5))) ++unit;
    if (unit[3] & 0x60) references.insert(packet->pts);
  }
  for (const Picture& picture : pictures) shown.insert(picture.time);
  references.erase(std::prev(references.end()));  // waits for the next
  EXPECT_EQ(shown, references);
  EXPECT_GE(shown.size(), 5u);
}

TEST_F(H264DecoderTest, RefusesWhatItCannotShowAndGoesOn) {
  const std::vector<PacketPtr> packets = encode_h264({96, 80, 4});
  const uint8_t parameters[] = {0, 0, 1, 0x67, 66, 0, 10, 0xF8, 0x41, 0xA2};
  EXPECT_LT(decode(*make_packet(parameters, sizeof parameters)), 0);
  for (const PacketPtr& packet : encode_h264({96, 80, 4, "", AV_PIX_FMT_YUV444P})) EXPECT_LT(decode(*packet), 0);
  EXPECT_EQ(pictures.size(), 0u);
  for (const PacketPtr& packet : packets) EXPECT_EQ(decode(*packet), 0);
  EXPECT_EQ(pictures.size(), 3u);
}

// The exception passes by the library, which stays usable.
TEST_F(H264DecoderTest, ExhaustedPoolUnwindsToTheGuard) {
  const std::vector<PacketPtr> packets = encode_h264({96, 80, 4});
  void* const group = pool_alloc(nullptr, 1);
  for (int size = 1 << 24; size >= 1 << 10; size /= 2) {
    while (pool_guarded([&] { pool_alloc(group, size - 16); })) {
    }
  }
  EXPECT_FALSE(pool_guarded([&] { decode(*packets[0]); }));
  pool_destroy(group);
  for (const PacketPtr& packet : packets) EXPECT_EQ(decode(*packet), 0);
  EXPECT_EQ(pictures.size(), 3u);
}

}  // namespace
