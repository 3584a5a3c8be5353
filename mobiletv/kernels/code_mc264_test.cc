#include "mobiletv/kernels/code_mc264.h"

#include "mobiletv/kernels/motion_testing.h"

namespace {

constexpr int kStride = 304, kOrigin = 4 * kStride + 32, kSize = 32 * kStride;

// What makes a filter's sums largest and smallest: samples that are white where the tap in their row and the one in
// their column have the same sign.
TestBlock extremes() {
  TestBlock block(kSize);
  constexpr bool kPositive[] = {true, false, true, true, false, true};
  for (int i = 0; i < kSize; ++i) {
    block.data()[i] = kPositive[i / kStride % 6] == kPositive[i % kStride % 6] ? 255 : 0;
  }
  return block;
}

// Compares the prediction of each position between samples, as a decoder composes it of the kernels, with FFmpeg's
// function for the position. `predict(dst, src, narrow, x, y)` predicts a block of 16 >> narrow rows and columns.
template <typename Predict>
void compare_positions(const ReferenceTable& functions, int sizes, int fractions, Predict predict) {
  for (int narrow = 0; narrow < sizes; ++narrow) {
    for (int y = 0; y < fractions; ++y) {
      for (int x = 0; x < fractions; ++x) {
        for (int offset = 0; offset < 5; ++offset) {
          const TestBlock source = offset == 4 ? extremes() : noise(kSize, offset + 1);
          TestBlock picture = noise(kSize, 9), expected(picture);
          const uint8_t* src = source.data() + kOrigin + offset;
          predict(picture.data() + kOrigin, src, narrow, x, y);
          functions.call(16 * narrow + 4 * y + x, expected.data() + kOrigin, src, kStride);
          ASSERT_TRUE(picture.same_as(expected))
              << "size " << (16 >> narrow) << ", position " << x << ", " << y << ", offset " << offset;
        }
      }
    }
  }
}

TEST(CodeMC264, MatchesFFmpeg) {
  const ReferenceTable functions([](void** table) { ff_h264qpel_init(table, 8); });
  on_each_processor([&] {
    CodeMC264 motion;
    motion.build(kStride);
    TestBlock scratch(kSize), sum_block(kSize);
    int16_t* const sums = reinterpret_cast<int16_t*>(sum_block.data());
    compare_positions(functions, 3, 4, [&](uint8_t* dst, const uint8_t* src, int narrow, int x, int y) {
      const int size = 16 >> narrow;
      const LumaKernels& kernels = motion[size];
      const auto across = [&](uint8_t* d) {
        run_checked(kernels.across[2], d, y == 3 ? src + kStride : src, kStride, size);
      };
      const auto down = [&](uint8_t* d) { run_checked(kernels.down[2], d, x == 3 ? src + 1 : src, kStride, size); };
      if (x && y && (x == 2 || y == 2)) {
        run_checked(kernels.sums[2], sums, src, kStride, size + 5);
        run_checked(kernels.from_sums[2], dst, sums, kStride, size);
      } else if (x) {
        across(dst);
      } else if (y) {
        down(dst);
      } else {
        run_checked(kernels.copy, dst, src, kStride, size);
      }
      if ((x | y) % 2 == 0) return;
      if (x == 0 || y == 0) {
        run_checked(kernels.average, dst, src + (x == 3) + (y == 3) * kStride, kStride, size);
        return;
      }
      x == 2 ? across(scratch.data()) : down(scratch.data());
      run_checked(kernels.average_aligned, dst, scratch.data(), kStride, size);
    });

    // Blocks of 4 columns and 8 rows.
    const TestBlock source = noise(kSize, 1);
    TestBlock picture(kSize, 2), whole(kSize), expected(picture);
    const uint8_t* src = source.data() + kOrigin;
    for (int centre = 0; centre < 2; ++centre) {
      if (centre) {
        run_checked(motion[4].sums[2], sums, src, kStride, 8 + 5);
        run_checked(motion.narrow_from_sums, picture.data(), sums, kStride, 4);
      } else {
        run_checked(motion.narrow_down, picture.data(), src, kStride, 4);
      }
      functions.call(16 + 8 + 2 * centre, whole.data(), src, kStride);
      for (int y = 0; y < 8; ++y) memcpy(expected.data() + y * kStride, whole.data() + y * kStride, 4);
      ASSERT_TRUE(picture.same_as(expected)) << "narrow block, centre " << centre;
    }
  });
}

TEST(CodeMCRV34, MatchesFFmpeg) {
  for (bool is_rv30 : {true, false}) {
    const ReferenceTable functions(is_rv30 ? ff_rv30dsp_init : ff_rv40dsp_init);
    on_each_processor([&] {
      CodeMCRV34 motion;
      motion.build(is_rv30, kStride);
      TestBlock scratch(kSize);
      compare_positions(functions, 2, is_rv30 ? 3 : 4, [&](uint8_t* dst, const uint8_t* src, int narrow, int x, int y) {
        const int size = 16 >> narrow;
        const LumaKernels& kernels = motion[size];
        if (!x && !y) {
          run_checked(kernels.copy, dst, src, kStride, size);
        } else if (x == 3 && y == 3) {
          run_checked(kernels.centre, dst, src, kStride, size);
        } else if (!y) {
          run_checked(kernels.across[x], dst, src, kStride, size);
        } else if (!x) {
          run_checked(kernels.down[y], dst, src, kStride, size);
        } else if (is_rv30) {
          int16_t* const sums = reinterpret_cast<int16_t*>(scratch.data());
          const bool centre = x == 2 && y == 2;
          run_checked(kernels.sums[centre ? LumaKernels::kRv30Centre : x], sums, src, kStride, size + 3);
          run_checked(kernels.from_sums[centre ? LumaKernels::kRv30Centre : y], dst, sums, kStride, size);
        } else {
          run_checked(kernels.across[x], scratch.data(), src - 2 * kStride, kStride, size + 5);
          run_checked(kernels.down[y], dst, scratch.data() + 2 * kStride, kStride, size);
        }
      });
    });
  }
}

}  // namespace
