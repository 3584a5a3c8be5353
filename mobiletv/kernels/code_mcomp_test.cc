#include "mobiletv/kernels/code_mcomp.h"

#include "mobiletv/base/av_flags.h"
#include "mobiletv/kernels/motion_testing.h"

namespace {

constexpr int kStride = 64, kRows = 8, kOrigin = 4 * kStride + 16;

// Predicts 16 columns with FFmpeg's functions and takes the first ones. Places 0 to 3 of its table hold the modes,
// rounded up, and places 32 to 35 rounded down; place 16 averages a block with the one that is there.
void predict(unsigned flags, int width, int mode, uint8_t* dst, const uint8_t* src) {
  static const ReferenceTable functions([](void** table) { ff_hpeldsp_init(table, AV_CODEC_FLAG_BITEXACT); });
  const auto call = [&](int place, uint8_t* d, const uint8_t* s, int rows) {
    functions.call(place, d, s, kStride, rows);
  };
  const int rounding = flags & MC_ROUND ? 0 : 32;
  uint8_t rows[kStride * (kRows + 1)], block[kStride * kRows];
  if (mode == 3 && !(flags & MC_EXACT_XY) && !(code_cpu_caps & CPU_NEON)) {
    call(rounding + 1, rows, src, kRows + 1);
    call(rounding + 2, block, rows, kRows);
  } else {
    call(rounding + mode, block, src, kRows);
  }
  if (flags & MC_AVG) {
    memcpy(rows, dst, sizeof block);
    call(16, rows, block, kRows);
    memcpy(block, rows, sizeof block);
  }
  for (int y = 0; y < kRows; ++y) memcpy(dst + y * kStride, block + y * kStride, width);
}

TEST(CodeMcomp, MatchesFFmpeg) {
  on_each_processor([] {
    for (unsigned flags = 0; flags < 16; ++flags) {
      for (int width : {16, 8, 4}) {
        for (int mode = 0; mode < 4; ++mode) {
          McompKernel kernel;
          code_build_mcomp(kernel, flags, width, mode);
          for (int offset = 0; offset < (flags & MC_SRC_ALIGNED ? 1 : 4); ++offset) {
            const TestBlock source = noise(kStride * 16, offset + 1);
            TestBlock picture = noise(kStride * 16, 9), expected(picture);
            const uint8_t* src = source.data() + kOrigin + offset;
            run_checked(kernel, picture.data() + kOrigin, src, kStride, kRows);
            predict(flags, width, mode, expected.data() + kOrigin, src);
            ASSERT_TRUE(picture.same_as(expected))
                << "flags " << flags << ", width " << width << ", mode " << mode << ", offset " << offset;
          }
        }
      }
    }
  });
}

TEST(CodeMcomp, CanBeSwitchedOff) {
  av_flags |= AV_FLAG_NO_MOTION;
  McompKernel kernel;
  code_build_mcomp(kernel, MC_ROUND, 16, 0);
  av_flags &= ~AV_FLAG_NO_MOTION;
  const TestBlock source(kStride * 16, 1);
  TestBlock picture(kStride * 16, 2), expected(picture);
  run_checked(kernel, picture.data(), source.data(), kStride, kRows);
  EXPECT_TRUE(picture.same_as(expected));
}

}  // namespace
