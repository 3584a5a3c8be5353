#include "mobiletv/demux/media_testing.h"

namespace {

const std::string kSound = "-f lavfi -i sine=duration=2 ";

TEST(WavDemuxerTest, ReadsSound) {
  struct Case {
    std::string name, codec;
    uint32_t codec_id;
  };
  for (const Case& c : {Case{"u8", "pcm_u8 -ac 1", CODEC_PCM_U8},
                        {"s16", "pcm_s16le -ac 2", CODEC_PCM_S16LE},
                        {"s24", "pcm_s24le -ac 1", CODEC_PCM_S24LE},
                        {"layer3", "libmp3lame -b:a 64k", CODEC_MP3},
                        {"no_byte_rate", "libmp3lame", CODEC_MP3}}) {
    const std::string file = make_clip(c.name + ".wav", kSound + "-c:a " + c.codec);
    expect_same_bytes(file);
    const OpenMedia media(file);
    EXPECT_EQ(media.demuxer->streams[0]->codec_id, c.codec_id) << c.name;
    EXPECT_NEAR(media.demuxer->duration, 2000, 60) << c.name;
  }
}

TEST(WavDemuxerTest, GoesOnWithAWholeBlockAndStopsBeforeTexts) {
  std::string file = read_file(make_clip("stereo.wav", kSound + "-c:a pcm_s16le -ac 2"));
  const size_t start = file.find("data") + 8;
  file += "LIST" + std::string("\4\0\0\0note", 8);
  const OpenMedia media(write_file("texts.wav", file));
  media.demuxer->input->seek(start + 40001);
  PacketPtr packet = media.demuxer->next_packet();
  EXPECT_EQ(packet->pts, 227);  // 40004 bytes
  EXPECT_EQ(memcmp(packet->data(), &file[start + 40004], packet->size), 0);
  std::string last;
  while (packet) {
    last.assign(reinterpret_cast<char*>(packet->data()), packet->size);
    packet = media.demuxer->next_packet();
  }
  EXPECT_EQ(last, file.substr(file.size() - 12 - last.size(), last.size()));
}

}  // namespace
