#include "mobiletv/audio/cook_decoder.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/library_testing.h"
#include "mobiletv/audio/tables/cook.h"

namespace {

using namespace cook_tables;

enum Version : uint32_t { MONO = 0x1000001, STEREO = 0x1000002, JOINT_STEREO = 0x1000003, MULTICHANNEL = 0x2000000 };

// One subpacket of a stream. The subbands from the start of the joint ones on are common to both channels.
struct Format {
  uint32_t version;
  int channels, frame_len, subbands, joint_start, coupling_bits;
  uint32_t mask;

  Bytes extradata() const {
    Bytes bytes;
    const int length = frame_len * channels;
    for (const auto& [value, size] : {std::pair(version, 4),
                                      {length, 2},
                                      {subbands, 2},
                                      {0, 4},
                                      {joint_start, 2},
                                      {coupling_bits, 2},
                                      {mask, version == MULTICHANNEL ? 4 : 0}}) {
      for (int i = size - 1; i >= 0; --i) bytes.push_back(value >> 8 * i);
    }
    return bytes;
  }
  bool is_pair() const { return version == JOINT_STEREO || __builtin_popcount(mask) > 1; }
};

// Random subpackets with so many bits that no coefficients are only noise: the library fills those, and we don't.
class PacketWriter : BitWriter {
 public:
  PacketWriter() {
    for (int i = 0; i < 13; ++i) {
      envelope_[i].init_vlc2(cook_nodes(envelope_counts[i], envelope_symbols[i]).get(), vlc_read_node<int32_t>::p);
    }
  }

  Bytes make_subpacket(const Format& format, int size) {
    if (format.version != STEREO || format.channels == 1) return make_channel(format, size);
    Bytes packet = make_channel(format, size / 2);
    append(packet, make_channel(format, size / 2));
    return packet;
  }

 private:
  Bytes make_channel(const Format& format, int size) {
    bits_.clear();
    const int changes = random_() % 3;
    put((1 << (changes + 1)) - 2, changes + 1);
    for (int i = 0; i < changes; ++i) {
      put(3 * i + random_() % 3, 3);
      const bool has_gain = random_() % 2;
      put(has_gain, 1);
      if (has_gain) put(5 + random_() % 5, 4);
    }
    const int start = format.is_pair() ? format.joint_start : 0;
    if (format.is_pair()) {
      put(0, 1);
      for (int band = cplband[start]; band <= cplband[format.subbands - 1]; ++band) {
        put(random_() % ((1 << format.coupling_bits) - 1), format.coupling_bits);
      }
    }
    put(6 + 16, 6);
    for (int band = 1, level = 16; band < format.subbands + start; ++band) {
      const int code = std::clamp(band < 2 * start ? band / 2 : band - start, 1, 13) - 1;
      const int step = int(random_() % 5) - 2 - (level > 18) + (level < 14);
      level += step;
      put(envelope_[code], step + 12);
    }
    // All bits that refine the allocation have a meaning only where bits are short.
    const int count_bits = format.is_pair() && format.frame_len > 256 ? format.frame_len / 512 + 5 : 5;
    put(random_() % (8 * size < 60 * format.subbands ? 1 << count_bits : 4), count_bits);
    while (int(bits_.size()) < 8 * size) put(random_() >> 8, 1);
    Bytes packet = bytes(size);
    constexpr uint8_t kMask[] = {0x37, 0xC5, 0x11, 0xF2};
    for (int i = 0; i < size; ++i) packet[i] ^= kMask[i % 4];
    return packet;
  }

  VLCEncoder envelope_[13];
  std::minstd_rand random_;
};

struct Player : BothDecoders<CookDecoder> {
  Player(const std::vector<Format>& formats, int channels, int block_align)
      : BothDecoders({CODEC_COOK, 44100, channels}, "cook", extradata(formats), block_align) {}
  static Bytes extradata(const std::vector<Format>& formats) {
    Bytes bytes;
    for (const Format& format : formats) append(bytes, format.extradata());
    return bytes;
  }
};

TEST(CookDecoderTest, SoundsLikeTheLibrary) {
  constexpr struct {
    Format format;
    int size;
  } kStreams[] = {
      {{MONO, 1, 256, 10, 0, 0, 0}, 200},         {{MONO, 1, 256, 10, 0, 0, 0}, 70},
      {{MONO, 1, 1024, 30, 0, 0, 0}, 600},        {{STEREO, 2, 512, 15, 0, 0, 0}, 600},
      {{STEREO, 1, 512, 15, 0, 0, 0}, 300},       {{JOINT_STEREO, 2, 256, 10, 3, 3, 0}, 250},
      {{JOINT_STEREO, 2, 512, 20, 5, 2, 0}, 500}, {{JOINT_STEREO, 2, 1024, 25, 8, 5, 0}, 800},
  };
  for (const auto& [format, size] : kStreams) {
    SCOPED_TRACE(testing::Message() << format.version << " " << format.frame_len);
    PacketWriter writer;
    Player player({format}, format.channels, size);
    for (int i = 0; i < 50; ++i) player.decode(writer.make_subpacket(format, size));
    EXPECT_GT(player.accuracy(2), 40);
  }
}

// 5.1 channels in four subpackets.
TEST(CookDecoderTest, SeveralSubpackets) {
  const std::vector<Format> formats = {{MULTICHANNEL, 2, 512, 15, 4, 4, 0x3},
                                       {MULTICHANNEL, 1, 512, 12, 0, 0, 0x4},
                                       {MULTICHANNEL, 1, 512, 2, 0, 0, 0x8},
                                       {MULTICHANNEL, 2, 512, 15, 4, 4, 0x30}};
  constexpr int kSizes[] = {400, 300, 100, 400}, kBlock = 400 + 300 + 100 + 400 + 3;
  PacketWriter writer;
  Player player(formats, 6, kBlock);
  for (int i = 0; i < 30; ++i) {
    Bytes block;
    for (int k = 0; k < 4; ++k) append(block, writer.make_subpacket(formats[k], kSizes[k]));
    for (int k = 1; k < 4; ++k) block.push_back(kSizes[k] / 2);
    player.decode(block);
  }
  EXPECT_GT(player.accuracy(2), 40);
  EXPECT_EQ(player.context.out_channels, 6);
}

TEST(CookDecoderTest, RefusesWhatItCannotHold) {
  const Format good = {JOINT_STEREO, 2, 1024, 25, 8, 5, 0};
  const auto accepts = [](Format format, int channels, size_t size = 16) {
    CodecContext context;
    context.channels = channels;
    Bytes extradata = format.extradata();
    extradata.resize(size);
    context.set_extradata(extradata.data(), extradata.size());
    return bind_codec<CookDecoder>(context);
  };
  EXPECT_TRUE(accepts(good, 2));
  EXPECT_FALSE(accepts(good, 0));
  EXPECT_FALSE(accepts(good, 1));
  EXPECT_FALSE(accepts(good, 2, 0));
  EXPECT_FALSE(accepts(good, 2, 20));
  for (const Format& bad : {Format{1, 2, 1024, 25, 8, 5, 0},
                            {JOINT_STEREO, 2, 1024, 0, 0, 5, 0},
                            {JOINT_STEREO, 2, 2048, 25, 8, 5, 0},
                            {JOINT_STEREO, 2, 1024, 51, 0, 5, 0},
                            {JOINT_STEREO, 2, 1024, 25, 29, 5, 0},
                            {JOINT_STEREO, 2, 1024, 1, 51, 5, 0},
                            {JOINT_STEREO, 2, 1024, 25, 8, 7, 0},
                            {JOINT_STEREO, 2, 1024, 25, 8, 1, 0}}) {
    EXPECT_FALSE(accepts(bad, 2)) << bad.subbands << " " << bad.joint_start;
  }
}

TEST(CookDecoderTest, DamagedPackets) {
  for (const Format& format : {Format{JOINT_STEREO, 2, 1024, 25, 8, 5, 0}, {STEREO, 2, 256, 12, 0, 0, 0}}) {
    PacketWriter writer;
    std::vector<Bytes> packets;
    for (int i = 0; i < 30; ++i) packets.push_back(writer.make_subpacket(format, 400));
    Player player({format}, 2, 400);
    EXPECT_GT(decode_damaged(player.context, packets), kDamagedPackets / 2);  // only short ones are refused
  }
}

}  // namespace
