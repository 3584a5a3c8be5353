#include "mobiletv/demux/mp4_descriptors.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string descriptor(char tag, const std::string& body) { return std::string{tag, char(body.size())} + body; }

void parse(Vector<Mp4EsDescriptor>* list, const std::string& bytes) {
  const auto* start = reinterpret_cast<const uint8_t*>(bytes.data());
  Mp4EsDescriptor::parse_descriptors(list, -1, start, start + bytes.size());
}

TEST(Mp4EsDescriptorTest, OneEntryForEachStream) {
  using namespace std::string_literals;
  const std::string decoder = descriptor(4, "\x40\x15"s + std::string(11, 0) + descriptor(5, "\x12\x10"));
  // 90,000 ticks a second in 33 bits; 4, 5 and 5 bits: 3, 17, 9
  const std::string custom = descriptor(6, "\0\x84\0\1\x5F\x90\0\0\0\7\x21\2\3\4\x38\xA4"s);
  const std::string address = "\3www"s, clock = "\0\1"s;

  Vector<Mp4EsDescriptor> list;
  parse(&list, descriptor(2, std::string(7, 0) + descriptor(3, "\0\5\0"s + decoder + custom) +
                                 descriptor(3, "\0\6\x60"s + address + clock + descriptor(6, "\1"s))));
  parse(&list, descriptor(1, "\0\0"s + descriptor(3, "\0\5\0"s + descriptor(5, "new"))));
  parse(&list, descriptor(1, "\0\x20"s + descriptor(3, "\0\7\0"s)));  // elsewhere
  parse(&list, "\3\x7F\0\x08\0"s);                                    // cut off
  ASSERT_EQ(list.count(), 2);

  const Mp4EsDescriptor &first = list[0], &second = list[1];
  EXPECT_EQ(first.es_id, 5);
  EXPECT_EQ(first.object_type, 0x40);
  EXPECT_EQ(first.stream_type, 5);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(first.decoder_info.get()), first.decoder_info_size), "new");
  EXPECT_EQ(first.flags, Mp4EsDescriptor::kUnitStart | Mp4EsDescriptor::kTimeStamps);
  EXPECT_EQ(first.time_stamp_resolution, 90000u);
  EXPECT_EQ(first.ocr_resolution, 7u);
  EXPECT_EQ(first.time_stamp_length, 33);
  EXPECT_EQ(first.instant_bitrate_length, 4);
  EXPECT_EQ(first.degradation_priority_length, 3);
  EXPECT_EQ(first.au_sequence_length, 17);
  EXPECT_EQ(first.packet_sequence_length, 9);
  EXPECT_EQ(second.es_id, 6);
  EXPECT_EQ(second.flags, 0);
  EXPECT_EQ(second.time_stamp_resolution, 1000u);
}

TEST(Mp4EsDescriptorTest, NestingHasAnEnd) {
  for (const int levels : {10, 25}) {
    std::string nested = descriptor(3, std::string(3, 0));
    for (int i = 0; i < levels; ++i) nested = descriptor(1, std::string(2, 0) + nested);
    Vector<Mp4EsDescriptor> list;
    parse(&list, nested);
    EXPECT_EQ(list.count(), levels == 10 ? 1 : 0);
  }
}

}  // namespace
