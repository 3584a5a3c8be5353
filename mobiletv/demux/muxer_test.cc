#include "mobiletv/demux/muxer.h"

#include "mobiletv/demux/asf_muxer.h"
#include "mobiletv/demux/media_testing.h"

namespace {

// A muxer that writes into a file.
class AsfMuxerTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(file->create_file(path_of(path)), 0);
    muxer.output = file.get();
  }
  void Finish() {
    EXPECT_EQ(muxer.write_trailer(), 0);
    EXPECT_EQ(file->close_file(), 0);
  }

  const std::string path = scratch_file("written.wmv");
  const ObjectPtr<FileOutStream> file{new FileOutStream};
  AsfMuxer muxer;
};

// Frames of all sizes come back as they were, from our reader and from ffmpeg's.
TEST_F(AsfMuxerTest, WritesWhatCanBeRead) {
  FFAVStream &video = *muxer.av_new_stream(), &audio = *muxer.av_new_stream();
  video.codec_type = CODEC_TYPE_VIDEO;
  video.codec_id = CODEC_WMV2;
  video.width = video.height = 64;
  video.set_extradata("head", 4);
  audio.codec_type = CODEC_TYPE_AUDIO;
  audio.codec_id = CODEC_WMA2;
  audio.channels = 1;
  audio.sample_rate = 8000;
  audio.set_extradata("header", 6);

  std::vector<MediaPacket> written[2];
  const int special_sizes[] = {1, 3153, 3154, 3155, 3171, 3172, 3173, 3174, 3175, 6347, 6348};
  uint32_t random = 1;
  for (int i = 0; i < 500; ++i) {
    random = random * 1664525 + 1013904223;
    const int most = i < 200 ? 20 : i < 400 ? 4000 : 60000;
    const int size = i >= 100 && i < 111 ? special_sizes[i - 100] : 1 + (random >> 8) % most;
    PacketPtr packet = packet_new(size);
    for (int k = 0; k < size; ++k) packet->data()[k] = random >> 8 * (k % 4) ^ k;
    packet->stream_index = random >> 30 & 1;
    packet->pts = 1000 + 10 * i;
    packet->flags = PACKET_KEY;
    written[packet->stream_index].push_back({packet->pts - 1000, size, crc32(packet->data(), size)});
    buffer_pkt(*muxer.streams[packet->stream_index], std::move(packet));
    if (i % 50 == 0) muxer.output_pkts(false);
  }
  muxer.output_pkts(true);
  Finish();

  const OpenMedia media(path);
  ASSERT_TRUE(media.demuxer);
  EXPECT_EQ(media.demuxer->duration, 4990);
  const MediaStreams streams = read_packets(*media.demuxer);
  for (int i : {0, 1}) {
    const std::vector<MediaPacket>& found = streams.at(i).packets;
    ASSERT_EQ(found.size(), written[i].size());
    for (size_t k = 0; k < found.size(); ++k) {
      EXPECT_EQ(found[k].time, written[i][k].time) << k;
      EXPECT_EQ(found[k].crc, written[i][k].crc) << k;
    }
  }
  expect_same_packets(path);
}

// Nor do they become a stream, which the header would have no room for.
TEST_F(AsfMuxerTest, CaptionsStayInTheirPictures) {
  FFAVStream& video = *muxer.av_new_stream();
  video.codec_type = CODEC_TYPE_VIDEO;
  video.codec_id = CODEC_MPEG2;
  constexpr char kPicture[] =
      "\0\0\1\0\0\x10\0\0\0\0\1\xB2GA94\3\x41\0\xFC"
      "ab\xFF\0\0\1\1U";
  for (int i = 0; i < 10; ++i) {
    PacketPtr picture = packet_copy(kPicture, sizeof kPicture);
    picture->pts = 40 * i;
    buffer_pkt(video, std::move(picture));
    muxer.output_pkts(false);
  }
  Finish();
  const OpenMedia media(path);
  ASSERT_TRUE(media.demuxer);
  EXPECT_EQ(media.demuxer->streams.count(), 1);
  EXPECT_EQ(read_packets(*media.demuxer)[0].packets.size(), 10u);
}

TEST(RawMuxerTest, WritesFramesInTheOrderOfTheirTimes) {
  DynaOutStream output;
  RawMuxer muxer;
  muxer.output = &output;
  for (const char* text : {"ac", "bd"}) {
    FFAVStream& stream = *muxer.av_new_stream();
    stream.codec_type = CODEC_TYPE_AUDIO;
    for (int i = 0; text[i]; ++i) {
      PacketPtr packet = packet_new(0);
      av_append_pkt(packet, text + i, 1);
      packet->pts = text[i];
      buffer_pkt(stream, std::move(packet));
    }
  }
  muxer.output_pkts(true);
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(output.data()), output.size()), "abcd");
}

}  // namespace
