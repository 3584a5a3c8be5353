#include "mobiletv/codec_base/packet.h"

#include <gtest/gtest.h>
#include <string.h>

#include <algorithm>
#include <string>

namespace {

std::string text_of(const PacketList& list) {
  std::string text;
  for (const FFAVPacket& packet : list) text.append(reinterpret_cast<const char*>(packet.data()), packet.size) += ' ';
  return text;
}

PacketPtr packet_of(const char* text) { return packet_copy(text, strlen(text)); }

TEST(PacketTest, GrowsAndKeepsZerosBehindItsBytes) {
  PacketPtr packet = packet_copy("abc", 3);
  packet->pts = 5;
  std::string expected = "abc";
  for (int size : {1, 60, 1000, 70000}) {
    const std::string more(size, static_cast<char>('d' + size % 7));
    av_append_pkt(packet, more.data(), size);
    expected += more;
    ASSERT_EQ(packet->size, static_cast<int>(expected.size()));
    EXPECT_EQ(memcmp(packet->data(), expected.data(), expected.size()), 0);
    const uint8_t* end = packet->data() + packet->size;
    EXPECT_EQ(std::count(end, end + FFAVPacket::kPadding, 0), FFAVPacket::kPadding);
  }
  EXPECT_EQ(packet->pts, 5);
}

TEST(PacketTest, ListsKeepTheirOrder) {
  PacketList list;
  EXPECT_EQ(list.take_first(), nullptr);
  list.prepend(packet_of("b"));
  list.append(packet_of("c"));
  list.prepend(packet_of("a"));
  EXPECT_EQ(text_of(list), "a b c ");
  list.append(list.take_first());
  EXPECT_EQ(text_of(list), "b c a ");
  EXPECT_EQ(list.count(), 3);
  list.clear();
  list.append(packet_of("d"));
  EXPECT_EQ(text_of(list), "d ");
}

}  // namespace
