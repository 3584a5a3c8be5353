#include "mobiletv/live/mpegts_demuxer.h"

#include <gtest/gtest.h>
#include <time.h>

#include <random>

#include "mobiletv/base/stream_files.h"
#include "mobiletv/demux/media_testing.h"
#include "mobiletv/live/simulate_receiver.h"
#include "mobiletv/live/transport_testing.h"

using namespace std::string_literals;

namespace {

// Pictures, sound and the service's tables.
std::string make_broadcast() {
  return make_clip("broadcast.ts",
                   "-f lavfi -i testsrc2=size=320x180:rate=15:duration=4 -f lavfi -i sine=duration=4 "
                   "-c:v libx264 -bf 2 -c:a aac -metadata service_name=Channel");
}

// A recording without names, and with more bytes before or behind each packet.
std::string spread_packets(const std::string& name, size_t before, size_t behind) {
  const std::string packets = read_file(make_broadcast());
  std::string spread;
  for (size_t at = 0; at < packets.size(); at += 188) {
    if (packets[at + 2] == '\x11') continue;
    spread += std::string(before, '\x01') + packets.substr(at, 188) + std::string(behind, '\x47');
  }
  return write_file(name, spread);
}

using Streams = std::map<int, std::string>;  // what came under each PID

void take_packets(FFAVDemuxer& demuxer, Streams* streams) {
  while (const PacketPtr packet = demuxer.pending.take_first()) {
    (*streams)[demuxer.streams[packet->stream_index]->id].append(reinterpret_cast<char*>(packet->data()), packet->size);
  }
}

Streams ffmpeg_streams(const std::string& path) {
  Streams streams;
  for (int i = 0; i < 2; ++i) {
    streams[0x100 + i] =
        output_of("ffmpeg -v error -i " + path + " -map 0:" + std::to_string(i) + " -c copy -f data -");
  }
  return streams;
}

TEST(MpegtsDemuxerTest, GivesTheBytesThatFfmpegFinds) {
  const Streams expected = ffmpeg_streams(make_broadcast());
  for (const std::string& path :
       {make_broadcast(), spread_packets("times.m2ts", 4, 0), spread_packets("checked.ts", 0, 16)}) {
    expect_same_bytes(path);

    // The same when the data is cut anywhere. Live, the last packet of a stream waits for the next one.
    const OpenMedia media(path);
    EXPECT_NEAR(media.demuxer->duration, 4000, 150);
    const std::string file = read_file(path);
    std::mt19937 random(1);
    Streams found;
    for (size_t at = 0, size; at < file.size(); at += size) {
      size = std::min<size_t>(file.size() - at, random() % (random() % 8 ? 300 : 50000) + 1);
      media.demuxer->handle_live_data(reinterpret_cast<const uint8_t*>(&file[at]), size, 0);
      take_packets(*media.demuxer, &found);
    }
    for (const auto& [pid, bytes] : expected) {
      EXPECT_GT(found[pid].size(), bytes.size() * 9 / 10);
      EXPECT_EQ(found[pid].compare(0, std::string::npos, bytes, 0, found[pid].size()), 0) << path << " " << pid;
    }
  }
}

// Their subtitles have the type by which receivers say that they want to be asked for data.
TEST(MpegtsDemuxerTest, FilmsOfCamerasPlay) {
  const auto stream = [](char type, int pid) { return type + be16(0xE000 | pid) + descriptors(""); };
  TransportWriter film;
  for (int i = 0; i < 100; ++i) {
    film.pes(0x100, pes_packet(0xE0, std::string(500, i), i * 3600));
    film.section(0, 0, 1, be16(1) + be16(0xE101));
    film.section(0x101, 2, 1, be16(0xE100) + descriptors("") + stream('\x1B', 0x100) + stream('\x90', 0x102));
  }
  const OpenMedia media(write_file("camera.mts", film.bytes));
  ASSERT_TRUE(media.demuxer);
  ASSERT_EQ(media.demuxer->streams.count(), 1);
  EXPECT_EQ(media.demuxer->streams[0]->codec_id, uint32_t{CODEC_H264});
}

// As web players fetch them.
TEST(MpegtsDemuxerTest, OneMapIsEnough) {
  constexpr int kPacket = 188;
  const std::string film = read_file(make_clip("maps.ts", "-f lavfi -i testsrc2=d=4 -f lavfi -i sine=d=4"));
  std::string part;
  for (size_t at = 0; at < film.size(); at += kPacket) {
    const int pid = (film[at + 1] & 0x1F) << 8 | film[at + 2];
    if (at < 3 * kPacket || pid >= 0x100) part += film.substr(at, kPacket);
  }
  const OpenMedia media(write_file("one_map.ts", part));
  ASSERT_TRUE(media.demuxer);
  EXPECT_EQ(media.demuxer->streams.count(), 2);
  EXPECT_NEAR(media.demuxer->duration, 4000, 100);
}

// Sound is sent later than the pictures that it goes with.
TEST(MpegtsDemuxerTest, RecordingsBeginWithTheirFirstSound) {
  const std::string film = read_file(make_clip(
      "air.ts", "-f lavfi -i testsrc2=s=192x108:d=8 -f lavfi -i sine=d=8 -c:v libx264 -g 15 -c:a mp2 -muxrate 1M"));
  const std::string part = write_file("part.ts", film.substr(film.size() / 188 / 4 * 188));
  const std::string length = output_of("ffprobe -v quiet -of csv=p=0 -show_entries format=duration " + part);
  EXPECT_NEAR(OpenMedia(part).demuxer->duration, 1000 * std::stod(length), 50);
}

// The sender's clock begins anew, then another sender's goes on.
TEST(MpegtsDemuxerTest, TimesGoOnInFiles) {
  const std::string end = make_clip("end.ts", "-i " + make_broadcast() + " -c copy -output_ts_offset 95440");
  const OpenMedia media(write_file("joined.ts", read_file(end) + read_file(make_broadcast())));
  EXPECT_NEAR(media.demuxer->duration, 8000, 300);
  EXPECT_LT(longest_step(*media.demuxer), 500);
}

// Of another channel, with streams and a programme number of its own.
TEST(MpegtsDemuxerTest, JoinedRecordingsPlayToTheirEnd) {
  const std::string other = make_clip("other.ts", "-i " + make_broadcast() +
                                                      " -c copy -mpegts_service_id 7 -mpegts_pmt_start_pid 500 "
                                                      "-mpegts_start_pid 600");
  const OpenMedia media(write_file("two_channels.ts", read_file(make_broadcast()) + read_file(other)));
  ASSERT_TRUE(media.demuxer);
  EXPECT_NEAR(media.demuxer->duration, 8000, 300);
  Streams found;
  while (const PacketPtr packet = media.demuxer->next_packet()) {
    found[media.demuxer->streams[packet->stream_index]->id].append(reinterpret_cast<char*>(packet->data()),
                                                                   packet->size);
  }
  for (const auto& [pid, bytes] : ffmpeg_streams(make_broadcast())) {
    EXPECT_GT(found[pid].size(), bytes.size() * 9 / 10) << pid;
    EXPECT_TRUE(found[pid - 0x100 + 600] == bytes) << pid;
  }
}

TEST(MpegtsDemuxerTest, RecordingPlaysAsIfFromATunerAndIsRecordedAgain) {
  const std::string path = make_broadcast(), copy = scratch_file("copy.ts");
  const Streams expected = ffmpeg_streams(path);
  simulate_file = path_of(path);
  const ObjectPtr<LiveReceiver> receiver = build_live_receiver(DVB_MODE_ISDB_T);
  ASSERT_TRUE(receiver);
  SimulateReceiver& simulation = static_cast<SimulateReceiver&>(*receiver);
  EXPECT_NEAR(simulation.byte_rate, read_file(path).size() / 4 * 1.05, simulation.byte_rate * 0.04);
  simulation.byte_rate = 1 << 25;

  EXPECT_EQ(receiver->lock_channel(473143, 1, 0), 0);
  EXPECT_EQ(receiver->lock_channel(479143, 1, 0), -1);
  DVBChannelInfo channel;
  channel.channel_id = 1;
  const ObjectPtr<FFAVDemuxer> demuxer = build_live_demuxer(receiver.get(), &channel);
  ASSERT_EQ(dvb_log.create_file(path_of(copy)), 0);
  Streams found;
  while (found[0x100].size() <= expected.at(0x100).size() || found[0x101].size() <= expected.at(0x101).size()) {
    receiver->consume_data(demuxer.get());
    take_packets(*demuxer, &found);
  }
  EXPECT_EQ(dvb_log.close_file(), 0);
  demuxer->get_channel_info(0, &channel);
  EXPECT_EQ(text_of(channel.name), "Channel");
  for (const auto& [pid, bytes] : expected) EXPECT_TRUE(found[pid].starts_with(bytes)) << pid;

  const std::string recorded = read_file(copy), sent = read_file(path);
  EXPECT_TRUE(recorded.starts_with(sent)) << "everything of the only service, and its tables";
}

// Live television with one service of one stream.
struct OneStream {
  OneStream(int type, const std::string& service_list, const std::string& stream_list) {
    DVBChannelInfo channel;
    channel.channel_id = 1;
    demuxer = build_live_demuxer(&receiver, &channel);
    stream.section(0x11, 0x42, 1, be16(1) + '\xFF' + be16(1) + '\xFC' + descriptors(descriptor(0x48, "\1\0\1A"s)));
    stream.section(0, 0, 1, be16(1) + be16(0x101));
    stream.section(0x101, 2, 1,
                   be16(0x1FFF) + descriptors(service_list) + char(type) + be16(0x200) + descriptors(stream_list));
  }

  PacketPtr next_packet() {
    receiver.send(stream.bytes);
    receiver.consume_data(demuxer.get());
    stream.bytes.clear();
    return demuxer->pending.take_first();
  }

  TestReceiver receiver;
  ObjectPtr<FFAVDemuxer> demuxer;
  TransportWriter stream;
};

std::string bytes_of(const PacketPtr& packet) {
  return packet ? std::string(reinterpret_cast<char*>(packet->data()), packet->size) : "none";
}

// Subtitles come seldom: they must be there as soon as they are complete.
TEST(MpegtsDemuxerTest, PrivateStreamsSayWhatTheyAre) {
  struct Case {
    std::string payload;
    uint32_t codec_id;
    int header_size;
  };
  for (const auto& [payload, codec_id, header_size] :
       {Case{"\x20" + std::string(13521, 'x'), CODEC_DVB_SUBTITLE, 0}, Case{"\x80\xFF\xF0", CODEC_ARIB_CAPTION, 0},
        Case{"\x81\xFF\xF0", CODEC_ARIB_CAPTION, 0}, Case{"\x0B\x77", CODEC_AC3, 0},
        Case{"\x80\x01\x02\x03sound", CODEC_AC3, 4}, Case{"\x10text", CODEC_TELETEXT, 0},
        Case{"\x21picture", CODEC_DVD_SUBTITLE, 1}, Case{"\xA0\1\2\1\x80pcm", CODEC_PCM_S16BE, 5}}) {
    OneStream television(6, "", "");
    television.stream.pes(0x200, pes_packet(0xBD, payload, 8589934591));
    const PacketPtr packet = television.next_packet();
    ASSERT_TRUE(packet) << codec_id;
    EXPECT_EQ(television.demuxer->streams[0]->codec_id, codec_id);
    EXPECT_EQ(bytes_of(packet), payload.substr(header_size));
    EXPECT_EQ(packet->pts, 95443717);
  }
}

// Every 26 hours. B pictures go back across that moment, and sound comes to it later.
TEST(MpegtsDemuxerTest, LiveTimesGoOnWhereTheSendersClockBeginsAnew) {
  constexpr int64_t kWrap = int64_t{1} << 33;
  OneStream television(0x1B, "", "");
  for (const int64_t ticks : {kWrap - 1800, int64_t{1800}, kWrap - 900, int64_t{5400}, int64_t{0}}) {
    television.stream.pes(0x200, pes_packet(0xE0, "picture", ticks));
  }
  PacketPtr packet = television.next_packet();
  for (const int64_t time : {95443697, 95443737, 95443707, 95443777}) {
    ASSERT_TRUE(packet);
    EXPECT_EQ(packet->pts, time);
    packet = television.demuxer->pending.take_first();
  }
}

TEST(MpegtsDemuxerTest, CountsLostPacketsAndSkipsRepeatedOnes) {
  OneStream television(0x1B, "", "");
  EXPECT_FALSE(television.next_packet());
  std::string picture;
  for (int i = 0; i < 1000; ++i) picture += std::to_string(i);
  std::string& bytes = television.stream.bytes;
  television.stream.pes(0x200, pes_packet(0xE0, picture, 0, false));
  bytes.insert(188 * 5, bytes.substr(188 * 4, 188));
  bytes.insert(0, bytes.substr(0, 188));
  television.stream.pes(0x200, pes_packet(0xE0, picture, 0, false));
  bytes.erase(bytes.size() - 188 * 5, 188);
  television.stream.pes(0x200, pes_packet(0xE0, picture, 0, false));

  const PacketPtr whole = television.next_packet();
  EXPECT_EQ(bytes_of(whole), picture);
  EXPECT_EQ(whole->errors, 0u);
  const PacketPtr damaged = television.next_packet();
  EXPECT_EQ(damaged->size, int(picture.size()) - 184);
  EXPECT_EQ(damaged->errors, 1u);
}

TEST(MpegtsDemuxerTest, StreamsOfMpeg4SystemsHaveAnEnd) {
  constexpr int kSections = 400, kInSection = 600;
  OneStream television(0x12, "", "");
  for (int i = 0; i < kSections; ++i) {
    std::string objects;
    for (int k = 0; k < kInSection; ++k) objects += descriptor(3, be16(i * kInSection + k) + '\0');
    television.stream.section(0x11, 5, 1, objects);
  }
  const clock_t start = clock();
  television.next_packet();
  EXPECT_LT(clock() - start, CLOCKS_PER_SEC);
}

// The service's map holds the descriptors of the streams, which say what the packets begin with.
TEST(MpegtsDemuxerTest, ReadsPacketsOfMpeg4Systems) {
  struct Case {
    std::string packet_headers;
    std::string header;
    int64_t pts;
    int header_size;
  };
  const std::string times = be(90000, 4) + be(0, 4) + "\x21\0\0\0\0\0"s;  // 33 bits
  for (const Case& c : {Case{"\0\x84"s + times, be((0b101ull << 33 | 900000) << 4, 5), 10000, 5},
                        Case{"\0\x84"s + times, "\0"s, 500, 1}, Case{"\1", "", 500, 0},
                        Case{"\0\x08"s + times, "\x80", 500, 0}, Case{"\0\x08"s + times, "\xA0", 500, 1}}) {
    const std::string decoder = descriptor(4, "\x40\x15"s + std::string(11, 0) + descriptor(5, "ab"));
    const std::string mpeg4_stream = descriptor(3, be16(5) + '\0' + decoder + descriptor(6, c.packet_headers));
    OneStream television(0x12, descriptor(0x1D, "\1\1" + descriptor(2, "\0\x5F\1\1\1\1\1"s + mpeg4_stream)),
                         descriptor(0x1E, be16(5)));
    television.stream.pes(0x200, pes_packet(0xFA, c.header + "sound", 45000));
    television.stream.pes(0x200, pes_packet(0xFA, c.header + "sound", 45000));
    const PacketPtr packet = television.next_packet();
    ASSERT_TRUE(packet);
    EXPECT_EQ(bytes_of(packet), (c.header + "sound").substr(c.header_size));
    EXPECT_EQ(packet->pts, c.pts);
    EXPECT_EQ(television.demuxer->streams[0]->codec_id, uint32_t{CODEC_AAC});
    EXPECT_EQ(television.demuxer->streams[0]->extradata_size, 2);
  }
}

}  // namespace
