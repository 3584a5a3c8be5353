#include "mobiletv/audio/ac3_encoder.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/library_testing.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

bool prepare(CodecContext& context, int sample_rate, int channels, int bit_rate) {
  SoundFormat{CODEC_AC3, sample_rate, channels, bit_rate}.describe(context);
  return bind_codec<Ac3Encoder>(context);
}

TEST(Ac3EncoderTest, OthersDecodeIt) {
  constexpr struct {
    int sample_rate, channels, bit_rate;
    double hits;
  } kStreams[] = {{48000, 2, 256000, 0},
                  {44100, 2, 192000, 0},
                  {48000, 6, 448000, 0},
                  {32000, 1, 192000, 0.02},
                  {48000, 2, 640000, 0.02}};
  for (const auto& [sample_rate, channels, bit_rate, hits] : kStreams) {
    SCOPED_TRACE(testing::Message() << sample_rate << " " << channels << " " << bit_rate);
    Sound music = make_music(sample_rate, channels, 1, hits);
    if (channels == 6) {
      for (size_t i = 3; i < music.size(); i += 6) music[i] = 0;  // too high for an LFE
    }
    CodecContext context;
    ASSERT_TRUE(prepare(context, sample_rate, channels, bit_rate));
    const Sound decoded = decode_strictly(context, "ac3", encode(context, music));
    EXPECT_GT(decoded.size(), music.size() - context.frame_size * channels);
    EXPECT_GT(signal_to_noise(music, decoded, channels, 256), 40);
  }
}

TEST(Ac3EncoderTest, KeepsTheBitRate) {
  CodecContext context;
  ASSERT_TRUE(prepare(context, 44100, 2, 192000));
  size_t size = 0;
  for (const Bytes& frame : encode(context, Sound(49 * context.frame_size * 2))) size += frame.size();
  EXPECT_EQ(size, 192000 / 8 * 49u * 1536 / 44100u);
}

TEST(Ac3EncoderTest, RefusesWhatTheFormatLacks) {
  for (const auto& [sample_rate, channels, bit_rate] :
       {std::tuple(48000, 7, 448000), {96000, 2, 192000}, {48000, 2, 200000}, {22050, 2, 100000}}) {
    CodecContext context;
    EXPECT_FALSE(prepare(context, sample_rate, channels, bit_rate)) << sample_rate;
  }
  // The exponents alone need more.
  CodecContext context;
  ASSERT_TRUE(prepare(context, 48000, 6, 32000));
  EXPECT_TRUE(encode(context, make_music(48000, 6, 0.1)).empty());
}

}  // namespace
