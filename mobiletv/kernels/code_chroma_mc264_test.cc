#include "mobiletv/kernels/code_chroma_mc264.h"

#include "mobiletv/kernels/motion_testing.h"

namespace {

constexpr int kStride = 128, kGap = kStride / 2, kRows = 8, kOrigin = 2 * kStride + 8, kSize = 16 * kStride;

TEST(CodeChromaMC264, MatchesFFmpeg) {
  struct Case {
    ChromaRounding rounding;
    ReferenceTable functions;
    int put, average;  // places of the functions for 8 columns; those for 4 and 2 follow
    int widths;
  };
  const Case cases[] = {
      {CHROMA_ROUND, ReferenceTable([](void** table) { ff_h264chroma_init(table, 8); }), 0, 4, 3},
      {CHROMA_ROUND_RV40, ReferenceTable(ff_rv40dsp_init), 128, 131, 2},
      {CHROMA_ROUND_LESS, ReferenceTable(ff_vc1dsp_init), 82, 85, 2},
  };
  on_each_processor([&] {
    for (const Case& test : cases) {
      for (int narrow = 0; narrow < test.widths; ++narrow) {
        for (bool average : {false, true}) {
          ChromaKernel kernel;
          code_build_chroma_mc(kernel, 8 >> narrow, average, test.rounding, kStride);
          for (int position = 0; position < 64; ++position) {
            const TestBlock source = noise(kSize, position + 1);
            TestBlock picture = noise(kSize, 99), expected(picture);
            const uint8_t* src = source.data() + kOrigin + position % 5;
            run_checked(kernel, picture.data() + kOrigin, src, chroma_position(position % 8, position / 8, kRows),
                        kStride, kGap);
            for (int plane : {0, kGap}) {
              test.functions.call((average ? test.average : test.put) + narrow, expected.data() + kOrigin + plane,
                                  src + plane, kStride, kRows, position & 7, position >> 3);
            }
            ASSERT_TRUE(picture.same_as(expected)) << "rounding " << test.rounding << ", width " << (8 >> narrow)
                                                   << ", average " << average << ", position " << position;
          }
        }
      }
    }
  });
}

}  // namespace
