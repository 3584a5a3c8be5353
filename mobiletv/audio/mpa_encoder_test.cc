#include "mobiletv/audio/mpa_encoder.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/library_testing.h"
#include "mobiletv/codec_base/codec_testing.h"

namespace {

// It is as clear as what the library's encoder makes.
TEST(MpaEncoderTest, OthersDecodeIt) {
  constexpr struct {
    int sample_rate, channels, bit_rate;
  } kStreams[] = {
      {48000, 2, 256000}, {44100, 2, 256000}, {32000, 1, 160000}, {24000, 2, 160000}, {44100, 2, 128000},
  };
  for (const auto& [sample_rate, channels, bit_rate] : kStreams) {
    SCOPED_TRACE(testing::Message() << sample_rate << " " << channels << " " << bit_rate);
    const Sound music = make_music(sample_rate, channels, 1);
    CodecContext context;
    SoundFormat{CODEC_MP2, sample_rate, channels, bit_rate}.describe(context);
    ASSERT_TRUE(bind_codec<MpaEncoder>(context));
    const auto clarity = [&](const std::vector<Bytes>& frames) {
      Sound decoded = decode_strictly(context, "mp2float", frames);
      EXPECT_GT(decoded.size(), music.size() - context.frame_size * channels);
      decoded.resize(std::min(decoded.size(), music.size()));
      return signal_to_noise(music, decoded, channels, 481);
    };
    const std::string options = "b=" + std::to_string(bit_rate);
    EXPECT_GT(clarity(encode(context, music)),
              clarity(library_encode("mp2", music, sample_rate, channels, options).packets) - 0.5);
  }
}

TEST(MpaEncoderTest, KeepsTheBitRate) {
  CodecContext context;
  SoundFormat{CODEC_MP2, 44100, 2, 128000}.describe(context);
  ASSERT_TRUE(bind_codec<MpaEncoder>(context));
  size_t size = 0;
  for (const Bytes& frame : encode(context, Sound(49 * context.frame_size * 2))) size += frame.size();
  EXPECT_EQ(size, 128000 / 8 * 49u * 1152 / 44100u);
}

TEST(MpaEncoderTest, RefusesWhatTheFormatLacks) {
  for (const auto& [sample_rate, channels, bit_rate] :
       {std::tuple(44100, 3, 192000), {8000, 1, 64000}, {44100, 2, 200000}, {22050, 2, 192000}}) {
    CodecContext context;
    SoundFormat{CODEC_MP2, sample_rate, channels, bit_rate}.describe(context);
    EXPECT_FALSE(bind_codec<MpaEncoder>(context)) << sample_rate;
  }
}

}  // namespace
