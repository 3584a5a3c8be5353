#include "mobiletv/player/played_sound.h"

#include <gtest/gtest.h>
#include <math.h>

#include <vector>

namespace {

// Each two samples become one, even where a packet ends between them.
TEST(PlayedSoundTest, HighRatesStayClear) {
  constexpr int kRate = 96000, kPacket = 1023;
  constexpr double kStep = 2 * M_PI * 10000 / kRate, kLevel = 20000;
  CodecContext stream;
  stream.out_channels = 1;
  stream.out_sample_rate = kRate;
  int played = 0;
  for (int start = 0; start < kRate / 10; start += kPacket) {
    std::vector<int16_t> samples;
    for (int i = 0; i < kPacket; ++i) samples.push_back(lrint(kLevel * sin(kStep * (start + i))));
    stream.out_data[0] = reinterpret_cast<uint8_t*>(samples.data());
    stream.out_linesize = 2 * kPacket;
    PlayedSound sound;
    ASSERT_TRUE(convert_sound(stream, &sound));
    ASSERT_EQ(sound.sample_rate, kRate / 2);
    for (int i = 0; i < sound.frames; ++i, ++played) {
      EXPECT_NEAR(sound.samples[i], kLevel * cos(kStep / 2) * sin(kStep * (2 * played + 0.5)), 1.5);
    }
  }
  EXPECT_GE(played, kRate / 20);
}

}  // namespace
