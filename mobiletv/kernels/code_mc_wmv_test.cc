#include "mobiletv/kernels/code_mc_wmv.h"

#include "mobiletv/kernels/motion_testing.h"

namespace {

TEST(CodeMCWmv, MatchesFFmpeg) {
  constexpr int kStride = 304, kOrigin = 4 * kStride + 16, kSize = 24 * kStride;
  const ReferenceTable functions(ff_wmv2dsp_init);
  on_each_processor([&] {
    for (int mode = 0; mode < 8; ++mode) {
      McWmvKernel kernel;
      code_build_mc_wmv(kernel, mode, kStride);
      for (int offset = 0; offset < 4; ++offset) {
        const TestBlock source = noise(kSize, offset + 1);
        TestBlock picture = noise(kSize, 9), expected(picture);
        const uint8_t* src = source.data() + kOrigin + offset;
        run_checked(kernel, picture.data() + kOrigin, src);
        for (int quarter : {0, 8, 8 * kStride, 8 * kStride + 8}) {  // FFmpeg's functions are for 8 x 8 samples
          functions.call(2 + mode, expected.data() + kOrigin + quarter, src + quarter, kStride);
        }
        ASSERT_TRUE(picture.same_as(expected)) << "mode " << mode << ", offset " << offset;
      }
    }
  });
}

}  // namespace
