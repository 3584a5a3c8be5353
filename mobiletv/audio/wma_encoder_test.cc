#include "mobiletv/audio/wma_encoder.h"

#include <gtest/gtest.h>

#include "mobiletv/audio/library_testing.h"
#include "mobiletv/audio/wma_decoder.h"

namespace {

TEST(WmaEncoderTest, OthersDecodeIt) {
  constexpr struct {
    SoundFormat format;
    int loudness;  // 2: up to the full range
  } kStreams[] = {{{CODEC_WMA2, 44100, 2, 192000}, 1},
                  {{CODEC_WMA1, 44100, 2, 192000}, 1},
                  {{CODEC_WMA2, 22050, 1, 96000}, 2},
                  {{CODEC_WMA1, 48000, 1, 128000}, 1},
                  {{CODEC_WMA2, 32000, 2, 192000}, 2}};
  for (const auto& [format, loudness] : kStreams) {
    SCOPED_TRACE(testing::Message() << format.codec_id << " " << format.sample_rate);
    const int channels = format.channels;
    Sound music = make_music(format.sample_rate, channels, 1, 0);
    for (int16_t& sample : music) sample = sample * loudness;
    CodecContext context;
    format.describe(context);
    ASSERT_TRUE(bind_codec<WmaEncoder>(context));
    const uint8_t* const extradata = context.extradata.get();
    BothDecoders<WmaDecoder> decoders(format, format.codec_id == CODEC_WMA1 ? "wmav1" : "wmav2",
                                      Bytes(extradata, extradata + context.extradata_size), context.block_align);
    for (const Bytes& packet : encode(context, music)) {
      EXPECT_EQ(int(packet.size()), context.block_align);
      decoders.decode(packet);
    }
    EXPECT_GT(decoders.sound.size(), music.size() - context.frame_size * channels);
    EXPECT_GT(signal_to_noise(music, decoders.expected, channels, context.frame_size), 40);
    EXPECT_GT(signal_to_noise(music, decoders.sound, channels, context.frame_size), 40);
  }
}

TEST(WmaEncoderTest, RefusesWhatTheFormatLacks) {
  for (const SoundFormat& format :
       {SoundFormat{CODEC_WMA2, 44100, 3, 128000}, {CODEC_WMA2, 44100, 2, 16000}, {CODEC_AC3, 44100, 2, 128000}}) {
    CodecContext context;
    format.describe(context);
    EXPECT_FALSE(bind_codec<WmaEncoder>(context)) << format.channels;
  }
}

}  // namespace
