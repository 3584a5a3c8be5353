#include "mobiletv/codegen/code_mc264.h"

#include "mobiletv/codegen/motion_testing.h"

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
    const auto run = [&](int kernel, uint8_t* dst, const uint8_t* src, int count) {
      run_checked(motion.kernels[kernel], dst, src, kStride, count);
    };
    TestBlock scratch(kSize), sums(kSize);
    compare_positions(functions, 3, 4, [&](uint8_t* dst, const uint8_t* src, int narrow, int x, int y) {
      const int size = 16 >> narrow;
      const auto horizontal = [&](uint8_t* d) { run(9 + narrow, d, y == 3 ? src + kStride : src, size); };
      const auto vertical = [&](uint8_t* d) { run(12 + narrow, d, x == 3 ? src + 1 : src, size); };
      if (x && y && (x == 2 || y == 2)) {
        run(16 + narrow, sums.data(), src, size + 5);
        run(19 + narrow, dst, sums.data(), size);
      } else if (x) {
        horizontal(dst);
      } else if (y) {
        vertical(dst);
      } else {
        run(3 * narrow, dst, src, size);
      }
      if ((x | y) % 2 == 0) return;
      if (x == 0 || y == 0) {
        run(3 * narrow + 1, dst, src + (x == 3) + (y == 3) * kStride, size);
        return;
      }
      x == 2 ? horizontal(scratch.data()) : vertical(scratch.data());
      run(3 * narrow + 2, dst, scratch.data(), size);
    });

    // Blocks of 4 columns and 8 rows.
    const TestBlock source = noise(kSize, 1);
    TestBlock picture(kSize, 2), whole(kSize), expected(picture);
    const uint8_t* src = source.data() + kOrigin;
    for (int centre = 0; centre < 2; ++centre) {
      if (centre) {
        run(16 + 2, sums.data(), src, 8 + 5);
        run(22, picture.data(), sums.data(), 4);
      } else {
        run(15, picture.data(), src, 4);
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
      TestBlock sums(kSize);
      compare_positions(functions, 2, is_rv30 ? 3 : 4, [&](uint8_t* dst, const uint8_t* src, int narrow, int x, int y) {
        const int size = 16 >> narrow, horizontal = 9 + x + 3 * narrow, vertical = 15 + y + 3 * narrow;
        const auto run = [&](int kernel, uint8_t* to, const uint8_t* from, int count) {
          run_checked(motion.kernels[kernel], to, from, kStride, count);
        };
        if (!x && !y) {
          run(3 * narrow, dst, src, size);
        } else if (x == 3 && y == 3) {
          run(6 + 2 * narrow, dst, src, size);
        } else if (!y) {
          run(horizontal, dst, src, size);
        } else if (!x) {
          run(vertical, dst, src, size);
        } else if (is_rv30) {
          const int third = (x | y) & 1;
          run(22 + x - third + 3 * narrow, sums.data(), src, size + 3);
          run(28 + y - third + 3 * narrow, dst, sums.data(), size);
        } else {
          run(horizontal, sums.data(), src - 2 * kStride, size + 5);
          run(vertical, dst, sums.data() + 2 * kStride, size);
        }
      });
    });
  }
}

}  // namespace
