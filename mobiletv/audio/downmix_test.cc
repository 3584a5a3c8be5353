#include "mobiletv/audio/downmix.h"

#include <gtest/gtest.h>
#include <math.h>

namespace {

TEST(DownmixTest, FullSoundOnAllChannelsStaysInRange) {
  constexpr Speaker kSurround[] = {SPEAKER_LEFT, SPEAKER_RIGHT,         SPEAKER_CENTER,
                                   SPEAKER_LFE,  SPEAKER_LEFT_SURROUND, SPEAKER_RIGHT_SURROUND};
  constexpr double kFront = 1 / (1 + M_SQRT2), kSofter = kFront * M_SQRT1_2;
  constexpr double kGains[][2] = {{kFront, 0}, {0, kFront}, {kSofter, kSofter}, {0, 0}, {kSofter, 0}, {0, kSofter}};
  CodecContext context;
  set_downmix(context, kSurround, 6);
  for (int i = 0; i < 6; ++i) {
    EXPECT_NEAR(context.downmix[i].left / 65536.0, kGains[i][0], 1e-4) << i;
    EXPECT_NEAR(context.downmix[i].right / 65536.0, kGains[i][1], 1e-4) << i;
  }

  set_downmix(context, kSurround + 2, 2);  // whatever they are called
  EXPECT_EQ(context.downmix[0].left, 0x10000);
  EXPECT_EQ(context.downmix[1].right, 0x10000);
  EXPECT_EQ(context.downmix[2].left, 0);
}

}  // namespace
