#include <gtest/gtest.h>

#include <random>

#include "mobiletv/live/mpegts_demuxer.h"
#include "mobiletv/live/transport_testing.h"

using namespace std::string_literals;

namespace {

// Every table and every kind of stream that is read.
void write_everything(TransportWriter& stream) {
  const std::string name = "\6Prov.1\7Channel";
  const std::string mpeg4_stream = "\3\x26\0\5\0\4\x11\x40\x15"s + std::string(11, 0) + "\5\2ab" +
                                   "\6\x10\0\xFE\0\0\3\xE8\0\0\3\xE8\x21\x10\x08\x08\x11\x11"s;
  const std::string initial_object = descriptor(0x1D, "\1\1\2\x2F\0\1\1\1\1\1\1"s + mpeg4_stream);
  const std::string event = be16(7) + be(0xE000123456, 5) + be(0x013000, 3) +
                            descriptors(descriptor(0x4D, "eng" + counted("\x15Name") + counted("\x10\0\5Text"s)));
  const std::string title = "\1eng\1\0\0\4News"s;
  const auto entry = [](int type, int pid, const std::string& list) {
    return char(type) + be16(0xE000 | pid) + descriptors(list);
  };
  stream.section(0x11, 0x42, 1, be16(1) + '\xFF' + be16(1) + '\xFC' + descriptors(descriptor(0x48, '\1' + name)));
  stream.section(0, 0, 1, be16(1) + be16(0x101) + be16(2) + be16(0x102));
  stream.section(0x101, 2, 1,
                 be16(0x1F0) + descriptors(initial_object) + entry(0x1B, 0x110, "") +
                     entry(6, 0x111, descriptor(0x59, "eng\x10\0\1\0\1"s)) +
                     entry(0x12, 0x112, descriptor(0x1E, be16(5))) + entry(0x0F, 0x113, descriptor(0x05, "AC-3")) +
                     entry(5, 0x114, "") + entry(6, 0x115, ""));
  stream.section(0x114, 5, 1, mpeg4_stream);
  stream.section(0x10, 0x40, 0x7FE0, descriptors("") + descriptors(be(0, 4) + descriptors(descriptor(0xCD, "\3"))));
  stream.section(0x12, 0x4E, 1, be(0, 6) + event + event);
  stream.section(0x11, 0x73, 0, descriptors(descriptor(0x58, "x")));
  stream.section(0x11, 0x74, 0, descriptors("") + descriptors(be(0, 7) + descriptors("")));
  stream.section(0x11, 0xC7, 0, "\0\0\1\1\0\xFD\0\0\0\0\0\0"s + descriptors("") + descriptors(""));
  stream.section(0x11, 0xC8, 0, "\0\1"s + std::string(24, 'A') + be16(1) + be(0, 4) + be16(0));
  stream.section(0x1D00, 0xCB, 1, "\0\1"s + be16(3) + be(1000, 4) + be(60, 3) + counted(title) + descriptors(""));
  stream.pes(0x110, pes_packet(0xE0, std::string(600, 'v'), 9000, false));
  stream.pes(0x111, pes_packet(0xBD, "\x20\0\x0F" + std::string(300, 's'), 9000));
  stream.pes(0x112, pes_packet(0xFA, std::string(300, '\xF5'), 9000));
  stream.pes(0x113, pes_packet(0xC0, std::string(300, 'a'), 9000));
  stream.pes(0x115, pes_packet(0xBD, "\xA0", 9000));
}

// The address sanitizer finds what is wrong here.
TEST(DamagedStreamTest, DoesNoHarm) {
  constexpr int kStreams = 100;
  std::mt19937 random(1);
  const auto damage = [&](std::string& unit) {
    constexpr char kBytes[] = {0, 1, 0x7F, '\x80', '\xFF'};
    for (int changes = random() % 4; changes > 0; --changes) {
      unit[random() % unit.size()] = random() % 2 ? kBytes[random() % sizeof kBytes] : random();
    }
    if (random() % 8 == 0) unit.resize(1 + random() % unit.size());
  };
  int packets = 0;
  for (int i = 0; i < kStreams; ++i) {
    TransportWriter stream;
    write_everything(stream);
    stream.damage = damage;
    for (int repeats = 0; repeats < 4; ++repeats) write_everything(stream);
    for (int changes = random() % 20; changes > 0; --changes) stream.bytes[random() % stream.bytes.size()] = random();

    TestReceiver receiver;
    receiver.mode = i % 2 ? DVB_MODE_ISDB_T : DVB_MODE_ATSC;
    DVBChannelInfo channel;
    channel.channel_id = 1;
    const ObjectPtr<FFAVDemuxer> demuxer = build_live_demuxer(&receiver, &channel);
    for (size_t at = 0, size; at < stream.bytes.size(); at += size) {
      size = std::min<size_t>(stream.bytes.size() - at, random() % 2000 + 1);
      const std::string block = stream.bytes.substr(at, size);  // its end is the end of its memory
      demuxer->handle_live_data(reinterpret_cast<const uint8_t*>(block.data()), size, 0);
    }
    packets += demuxer->pending.count();
    for (int k = demuxer->channel_count(); k-- > 0;) demuxer->get_channel_info(k, &channel);
  }
  EXPECT_GT(packets, kStreams) << "most is still there";
}

}  // namespace
