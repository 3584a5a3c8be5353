#include "mobiletv/audio/pcm_codec.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/library_testing.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

Sound decode(uint32_t codec_id, const Bytes& bytes) {
  CodecContext context;
  context.codec_id = codec_id;
  EXPECT_TRUE(bind_codec<PcmDecoder>(context));
  const int used = avcodec_decode_frame(context, *make_packet(bytes.data(), bytes.size()));
  EXPECT_EQ(used, static_cast<int>(bytes.size()));
  return output_of(context);
}

Bytes encode(uint32_t codec_id, Sound sound) {
  CodecContext context;
  context.codec_id = codec_id;
  context.channels = 1;
  EXPECT_TRUE(bind_codec<PcmEncoder>(context));
  context.out_data[0] = reinterpret_cast<uint8_t*>(sound.data());
  context.out_linesize = 2 * sound.size();
  Bytes bytes(4 * sound.size());
  bytes.resize(context.encoder->codec_frame(bytes.data(), bytes.size()));
  EXPECT_LT(context.encoder->codec_frame(bytes.data(), bytes.size() - 1), 0);
  return bytes;
}

TEST(PcmCodecTest, ReadsAndWritesWhatOthersDo) {
  constexpr struct {
    uint32_t codec_id;
    const char* name;
    int lost_bits;
  } kFormats[] = {
      {CODEC_PCM_F32LE, "pcm_f32le", 0}, {CODEC_PCM_F32BE, "pcm_f32be", 0},     {CODEC_PCM_S32LE, "pcm_s32le", 0},
      {CODEC_PCM_S32BE, "pcm_s32be", 0}, {CODEC_PCM_U32LE, "pcm_u32le", 0},     {CODEC_PCM_U32BE, "pcm_u32be", 0},
      {CODEC_PCM_S24LE, "pcm_s24le", 0}, {CODEC_PCM_S24BE, "pcm_s24be", 0},     {CODEC_PCM_U24LE, "pcm_u24le", 0},
      {CODEC_PCM_U24BE, "pcm_u24be", 0}, {CODEC_PCM_S16LE, "pcm_s16le", 0},     {CODEC_PCM_S16BE, "pcm_s16be", 0},
      {CODEC_PCM_U16LE, "pcm_u16le", 0}, {CODEC_PCM_U16BE, "pcm_u16be", 0},     {CODEC_PCM_S8, "pcm_s8", 8},
      {CODEC_PCM_U8, "pcm_u8", 8},       {CODEC_PCM_S24DAUD, "pcm_s24daud", 0},
  };
  Sound ramp, high_bytes;
  for (int sample = -32768; sample < 32750; sample += 5) {
    ramp.push_back(sample);
    high_bytes.push_back(sample & ~0xFF);
  }
  ASSERT_EQ(ramp.size() % 6, 0u);
  for (const auto& format : kFormats) {
    SCOPED_TRACE(format.name);
    const Sound& expected = format.lost_bits ? high_bytes : ramp;
    const CodedSound coded =
        library_encode(format.name, expected, 96000, format.codec_id == CODEC_PCM_S24DAUD ? 6 : 1, "");
    Bytes bytes;
    for (const Bytes& packet : coded.packets) append(bytes, packet);
    EXPECT_TRUE(decode(format.codec_id, bytes) == expected);
    EXPECT_TRUE(encode(format.codec_id, ramp) == bytes);
  }
}

TEST(PcmCodecTest, CompandedSound) {
  Bytes codes;
  for (int i = 0; i < 256; ++i) codes.push_back(i);
  for (const auto& [codec_id, name] : {std::pair(CODEC_PCM_ALAW, "pcm_alaw"), {CODEC_PCM_MULAW, "pcm_mulaw"}}) {
    SCOPED_TRACE(name);
    const Sound sound = decode(codec_id, codes);
    EXPECT_TRUE(sound == LibraryCodec(avcodec_find_decoder_by_name(name), 8000, 1, "", {}).decode(codes));
    const Sound again = decode(codec_id, encode(codec_id, sound));
    EXPECT_TRUE(again == sound);
  }
  EXPECT_EQ(encode(CODEC_PCM_MULAW, {0}), Bytes{0xFF});
  EXPECT_EQ(encode(CODEC_PCM_ALAW, {-32768}), Bytes{0x2A});
}

// Also when a disc goes on with more channels than it began with.
TEST(PcmCodecTest, DialogueIsHeardOnBothSides) {
  constexpr int kCentre = 2;
  CodecContext context;
  SoundFormat{CODEC_PCM_S16LE, 48000, 2}.describe(context);
  ASSERT_TRUE(bind_codec<PcmDecoder>(context));
  context.channels = 6;
  avcodec_decode_frame(context, *make_packet("samples", 8));
  EXPECT_GT(context.downmix[kCentre].left, 0);
  EXPECT_GT(context.downmix[kCentre].right, 0);
}

// The loudspeaker's queue has room for two seconds.
TEST(PcmCodecTest, LongPacketsComeInPieces) {
  constexpr int kRate = 8000, kChannels = 2;
  CodecContext context;
  SoundFormat{CODEC_PCM_S16LE, kRate, kChannels}.describe(context);
  ASSERT_TRUE(bind_codec<PcmDecoder>(context));
  const Sound sound = make_music(kRate, kChannels, 5);
  Sound decoded;
  while (decoded.size() < sound.size()) {
    const int size = 2 * (sound.size() - decoded.size());
    const int used = avcodec_decode_frame(context, *make_packet(&sound[decoded.size()], size));
    ASSERT_EQ(used, context.out_linesize);
    ASSERT_TRUE(used > 0 && used <= 2 * kChannels * kRate) << used;
    append(decoded, output_of(context));
  }
  EXPECT_TRUE(decoded == sound);
}

// Made-up films would have all that follows copied again for each few bytes.
TEST(PcmCodecTest, WhatCannotBeHeardIsTakenAtOnce) {
  const Bytes samples(100000);
  for (const SoundFormat& format : {SoundFormat{CODEC_PCM_U8, 0, 1}, {CODEC_PCM_U8, 1, 1}, {CODEC_PCM_U8, 1000, 9}}) {
    CodecContext context;
    format.describe(context);
    ASSERT_TRUE(bind_codec<PcmDecoder>(context));
    EXPECT_EQ(avcodec_decode_frame(context, *make_packet(samples.data(), samples.size())), 100000);
  }
}

TEST(PcmCodecTest, OddInput) {
  EXPECT_EQ(decode(CODEC_PCM_S24LE, {0x56, 0x34, 0x12, 0xFF}), Sound{0x1234});
  EXPECT_EQ(decode(CODEC_PCM_S16LE, {0}), Sound());
  // 2.0, -2.0 and what is no number
  EXPECT_EQ(decode(CODEC_PCM_F32BE, {0x40, 0, 0, 0, 0xC0, 0, 0, 0, 0x7F, 0xC0, 0, 0}), (Sound{32767, -32768, 0}));
  CodecContext context;
  context.codec_id = CODEC_AAC;
  EXPECT_FALSE(bind_codec<PcmDecoder>(context));
  EXPECT_FALSE(bind_codec<PcmEncoder>(context));
}

}  // namespace
