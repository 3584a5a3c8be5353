#include "mobiletv/audio/ac3_decoder.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/ac3_encoder.h"
#include "mobiletv/audio/library_testing.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

// The library fills bins without bits with noise, and we don't. A second decoder, whose noise is another one, shows how
// much that may make out in each frame.
TEST(Ac3DecoderTest, SoundsLikeTheLibrary) {
  constexpr struct {
    int sample_rate, channels;
    const char* options;
    bool short_blocks;
  } kStreams[] = {
      {48000, 2, "b=640000", false}, {48000, 2, "b=640000", true},  {44100, 1, "b=96000", false},
      {44100, 2, "b=128000", false}, {32000, 3, "b=192000", false}, {48000, 4, "b=448000", false},
      {48000, 5, "b=256000", false}, {48000, 6, "b=640000", false},
  };
  for (const auto& [sample_rate, channels, options, short_blocks] : kStreams) {
    SCOPED_TRACE(testing::Message() << sample_rate << " " << channels << " " << options);
    CodecContext context;
    context.codec_id = CODEC_AC3;
    ASSERT_TRUE(bind_codec<Ac3Decoder>(context));
    const AVCodec* const decoder = avcodec_find_decoder_by_name("ac3");
    LibraryCodec library(decoder, sample_rate, channels, "", {}), other(decoder, sample_rate, channels, "", {});
    int exact_frames = 0;
    std::vector<Bytes> packets =
        library_encode("ac3", make_music(sample_rate, channels, 0.7), sample_rate, channels, options).packets;
    for (const Bytes& packet : packets) other.decode(packet);
    for (Bytes& packet : packets) {
      if (short_blocks) packet[8] ^= 0x18;  // both channels' flags of the first block
      EXPECT_EQ(avcodec_decode_frame(context, *make_packet(packet.data(), packet.size())), int(packet.size()));
      const Sound expected = library.decode(packet);
      const double noise = difference(expected, other.decode(packet));
      EXPECT_LT(difference(output_of(context), expected), 2 * noise + 1) << &packet - &packets[0];
      exact_frames += noise < 2;
    }
    EXPECT_GT(exact_frames, 0);
    EXPECT_EQ(context.out_sample_rate, sample_rate);
    EXPECT_EQ(context.out_channels, channels);
  }
}

// The player folds more than two channels by the stream's own levels. A centre with LFE comes as two equal sides.
TEST(Ac3DecoderTest, Downmix) {
  constexpr double kSofter = 0.7071, kCenter = 0.5946, kSurround = 0.5;
  constexpr struct {
    int channels;
    uint32_t layout;
    int out_channels;
    double left[6], right[6];
  } kCases[] = {
      {6, 0x60F, 6, {1, 0, kCenter, 0, kSurround, 0}, {0, 1, kCenter, 0, 0, kSurround}},
      {4, 0x107, 4, {1, 0, kCenter, kSurround * kSofter}, {0, 1, kCenter, kSurround * kSofter}},
      {3, 0xB, 3, {1, 0, 0}, {0, 1, 0}},
      {2, 0xC, 2, {1, 0}, {0, 1}},
  };
  for (const auto& expected : kCases) {
    SCOPED_TRACE(expected.layout);
    CodecContext source, context;
    source.sample_rate = 48000;
    source.channels = expected.channels;
    source.channel_layout = expected.layout;
    source.bit_rate = 448000;
    context.codec_id = CODEC_AC3;
    ASSERT_TRUE(bind_codec<Ac3Encoder>(source) && bind_codec<Ac3Decoder>(context));
    const Bytes frame = encode(source, make_music(48000, expected.channels, 0.04)).at(0);
    avcodec_decode_frame(context, *make_packet(frame.data(), frame.size()));
    EXPECT_EQ(context.out_channels, expected.out_channels);
    EXPECT_EQ(context.channel_layout, expected.layout);
    double left = 0, right = 0;
    for (int i = 0; i < expected.channels; ++i) {
      left += expected.left[i];
      right += expected.right[i];
    }
    for (int i = 0; i < expected.channels; ++i) {
      EXPECT_NEAR(context.downmix[i].left / 65536.0, expected.left[i] / left, 1e-3) << i;
      EXPECT_NEAR(context.downmix[i].right / 65536.0, expected.right[i] / right, 1e-3) << i;
    }
    if (expected.layout != 0xC) continue;
    const Sound sound = output_of(context);
    EXPECT_GT(*std::max_element(sound.begin(), sound.end()), 1000);
    for (size_t i = 0; i < sound.size(); i += 2) ASSERT_EQ(sound[i], sound[i + 1]);
  }
}

TEST(Ac3DecoderTest, FramesAreCutOutOfTheStream) {
  Bytes stream = {0x0B, 0x0B, 0x77, 0, 0, 0x14, 0x40};  // 48000 Hz, 192 kbit/s
  stream.resize(1 + 768 + 10);
  EXPECT_TRUE(cuts_out(ac3_find_frame_end, stream, 1, 768));
}

// Nothing is written or read where it shouldn't be: run this in the sanitizer build.
TEST(Ac3DecoderTest, DamagedPackets) {
  std::vector<Bytes> packets;
  for (const auto& [channels, options] : {std::pair(2, "b=128000"), {1, "b=96000"}, {6, "b=384000"}}) {
    append(packets, library_encode("ac3", make_music(48000, channels, 0.2), 48000, channels, options).packets);
  }
  CodecContext context;
  context.codec_id = CODEC_AC3;
  ASSERT_TRUE(bind_codec<Ac3Decoder>(context));
  const int decoded = decode_damaged(context, packets);
  EXPECT_GT(decoded, kDamagedPackets / 20);
  EXPECT_LT(decoded, kDamagedPackets);
}

}  // namespace
