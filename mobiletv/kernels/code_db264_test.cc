#include "mobiletv/kernels/code_db264.h"

#include <algorithm>

#include "mobiletv/kernels/motion_testing.h"

namespace {

constexpr int kStride = 304, kGap = kStride / 2, kOrigin = 8 * kStride + 8, kSize = 32 * kStride;

// Noise around one level: little enough of it for the filter to find edges of the picture and of blocks.
TestBlock fine_noise(uint32_t seed) {
  constexpr int kLevels[] = {0, 128, 245}, kAmplitudes[] = {8, 16, 32, 64};
  TestBlock block(kSize, seed);
  const int level = kLevels[seed % 3], amplitude = kAmplitudes[seed / 3 % 4];
  for (size_t i = 0; i < block.size(); ++i) {
    block.data()[i] = std::min(level + block.data()[i] % amplitude, 255);
  }
  return block;
}

struct Thresholds {
  explicit Thresholds(uint32_t seed) {
    std::minstd_rand random(seed);
    const auto below = [&](int n) { return static_cast<int>(random() >> 8) % n; };
    alpha = below(60);
    beta = below(19);
    for (int i = 1; i < 4; ++i) tc0[i] = tc0[i - 1] + below(9) + (i == 1);
  }
  int alpha, beta;
  int8_t tc0[4] = {-1};
};

// FFmpeg's functions for horizontal edges; those for vertical ones follow.
constexpr int kLuma = 8, kLumaStrong = 11, kChroma = 14, kChromaStrong = 17;

TEST(CodeDB264, MatchesFFmpeg) {
  const ReferenceTable functions([](void** table) { ff_h264dsp_init(table, 8, 1); });
  // Filters one plane.
  const auto filter = [&](bool luma, bool vertical, uint8_t* pix, uint32_t strengths, const Thresholds& limits) {
    if (strengths & 4) {
      functions.call((luma ? kLumaStrong : kChromaStrong) + vertical, pix, kStride, limits.alpha, limits.beta);
      return;
    }
    int8_t tc0[4];
    for (int i = 0; i < 4; ++i) tc0[i] = limits.tc0[strengths >> (24 - 8 * i) & 3] + !luma;
    functions.call((luma ? kLuma : kChroma) + vertical, pix, kStride, limits.alpha, limits.beta, tc0);
  };
  on_each_processor([&] {
    for (bool vertical : {false, true}) {
      const int across = vertical ? 1 : kStride, along = vertical ? kStride : 1;
      LumaDeblockKernel luma;
      ChromaDeblockKernel chroma;
      code_build_luma_deblock(luma, across, along);
      code_build_chroma_deblock(chroma, across, along, kGap);
      for (uint32_t seed = 1; seed <= 100; ++seed) {
        const Thresholds u(seed), v(seed + 1000);
        uint32_t strengths = seed * 0x9E3779B1 & 0x03030303;
        if (seed % 4 == 0) strengths = (strengths & ~255u) | 4;
        TestBlock picture = fine_noise(seed), expected(picture);
        run_checked(luma, picture.data() + kOrigin, strengths, u.alpha, u.beta, u.tc0, kStride);
        filter(true, vertical, expected.data() + kOrigin, strengths, u);
        ASSERT_TRUE(picture.same_as(expected)) << "luma, vertical " << vertical << ", seed " << seed;
        run_checked(chroma, picture.data() + kOrigin, strengths, u.alpha, u.beta, v.alpha, v.beta, u.tc0, v.tc0,
                    kStride, kGap);
        filter(false, vertical, expected.data() + kOrigin, strengths, u);
        filter(false, vertical, expected.data() + kOrigin + kGap, strengths, v);
        ASSERT_TRUE(picture.same_as(expected)) << "chroma, vertical " << vertical << ", seed " << seed;
      }
    }
  });
}

}  // namespace
