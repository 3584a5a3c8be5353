#include <time.h>

#include "mobiletv/demux/media_testing.h"

namespace {

TEST(RmDemuxerTest, ReadsFilms) {
  const std::string file = make_clip("film.rm",
                                     "-f lavfi -i testsrc2=size=176x144:rate=25:duration=2 -f lavfi -i "
                                     "sine=duration=2 -c:v rv10 -c:a ac3 -metadata title=Film");
  expect_same_packets(file);
  const OpenMedia media(file);
  EXPECT_EQ(media.demuxer->streams[1]->codec_id, uint32_t{CODEC_AC3});
  EXPECT_TRUE(*media.demuxer->metadata.find(u"title"_s) == u"Film"_s);
}

// ---- Files made by hand

std::string number(uint32_t value, int bytes) {
  std::string text;
  while (bytes-- > 0) text += char(value >> 8 * bytes);
  return text;
}
std::string chunk(const std::string& type, const std::string& body) {
  return type + number(10 + body.size(), 4) + number(0, 2) + body;
}
std::string stream(int id, const std::string& header) {
  return chunk("MDPR", number(id, 2) + std::string(28, 0) + number(0, 2) + number(header.size(), 4) + header);
}
std::string packet(int stream, int time, int flags, const std::string& data) {
  return number(0, 2) + number(12 + data.size(), 2) + number(stream, 2) + number(time, 4) + char(0) + char(flags) +
         data;
}
// Sound in groups of two packets, which have two blocks of two bytes each.
std::string sound_header(const std::string& codec, const std::string& codec_header) {
  return ".ra\xFD" + number(5 << 16, 4) + std::string(32, 0) + number(2, 2) + number(4, 2) + number(2, 2) +
         std::string(8, 0) + number(44100, 2) + std::string(4, 0) + number(2, 2) + std::string(4, 0) + codec +
         std::string(4, 0) + number(codec_header.size(), 4) + codec_header;
}

TEST(RmDemuxerTest, MakesFramesOfPackets) {
  const std::string video = std::string(4, 0) + "VIDORV40" + number(64, 2) + number(48, 2) + std::string(10, 0) +
                            std::string("\0\0\0\0\x40", 5);
  const auto slice = [](int kind, int sequence, int size, int position, int picture) {
    return char(kind << 6 | 2) + number(sequence, 1) + number(0x4000 | size, 2) + number(0x4000 | position, 2) +
           char(picture);
  };
  const std::string index = "INDX" + number(20, 4) + number(0, 2) + number(1, 4) + std::string(6 + 14, 9);
  const std::string packets =
      packet(7, 40, 2, slice(0, 1, 12, 0, 1) + "first") + packet(8, 50, 2, "aabb") + index + "garbage" +
      packet(7, 40, 0, slice(0, 2, 12, 5, 1) + "then") + packet(9, 0, 0, "nobody's") + packet(8, 50, 0, "ccdd") +
      packet(7, 40, 0,
             slice(2, 3, 12, 3, 1) + "end" + char(0xC0) + number(0x4003, 2) + number(0x4000, 2) +
                 "\2"
                 "two") +
      packet(7, 80, 0, std::string("\x40\0three", 7)) + packet(6, 90, 2, std::string("\0\x20\0\1\0\2", 6) + "xyz");
  const OpenMedia media(
      write_file("made.rm", ".RMF" + std::string(14, 0) + stream(7, video) + stream(8, sound_header("cook", "own")) +
                                stream(6, sound_header("raac", "-ab")) + chunk("DATA", std::string(8, 0) + packets)));
  ASSERT_TRUE(media.demuxer);
  EXPECT_EQ(media.demuxer->streams[0]->codec_id, uint32_t{CODEC_RV40});
  EXPECT_EQ(media.demuxer->streams[1]->extradata_size, 3);
  std::string found;
  while (const PacketPtr packet = media.demuxer->next_packet()) {
    const char* const data = reinterpret_cast<char*>(packet->data());
    const int table = packet->stream_index == 0 ? 1 + 8 * (data[0] + 1) : 0;
    for (int i = 5; i < table; i += 8) found += std::to_string(data[i]) + ',';
    found += std::string(data + table, packet->size - table) + '@' +
             std::to_string(packet->pts == NO_TIME ? -1 : packet->pts) + ' ';
  }
  EXPECT_EQ(found, "aa@50 cc@-1 bb@-1 dd@-1 0,5,9,firstthenend@40 0,two@-1 0,three@80 x@90 yz@-1 ");
}

// Texts that would reach far into the file, and what looks like packets with nothing behind them.
TEST(RmDemuxerTest, MadeUpFilesTakeNoLongTime) {
  constexpr int kTexts = 2000, kFalsePackets = 2000, kNothing = 1 << 20;
  const std::string length = chunk("PROP", std::string(20, 0) + number(60000, 4) + std::string(16, 0));
  std::string texts, packets = packet(7, 0, 2, "sound");
  for (int i = 0; i < kTexts; ++i) texts += chunk("CONT", std::string(8, '\xFF'));
  texts += chunk("none", std::string(400000, 'x'));
  for (int i = 0; i < kFalsePackets; ++i) packets += number(60000, 4) + number(7, 2) + std::string(6, '\xFF');
  const std::string path =
      write_file("made_up.rm", ".RMF" + std::string(14, 0) + length + texts + stream(7, sound_header("dnet", "")) +
                                   chunk("DATA", std::string(8, 0) + packets) + std::string(kNothing, '\xFF'));
  const clock_t start = clock();
  const OpenMedia media(path);
  ASSERT_TRUE(media.demuxer);
  media.demuxer->move_input(30000, media.file.size() / 2);
  EXPECT_LT(clock() - start, 2 * CLOCKS_PER_SEC);
}

TEST(RmDemuxerTest, ReadsSoundAlone) {
  const std::string header = ".ra\xFD" + number(3 << 16 | 18, 4) + std::string(14, 0) + std::string(4, 0);
  const OpenMedia media(write_file("old.ra", header + std::string(1500, 'x')));
  ASSERT_TRUE(media.demuxer);
  const PacketPtr packet = media.demuxer->next_packet();
  EXPECT_EQ(packet->size, 1000);
  EXPECT_EQ(packet->data()[0], 'x');
  EXPECT_EQ(packet->pts, NO_TIME);
  EXPECT_EQ(media.demuxer->next_packet()->size, 500);
}

}  // namespace
