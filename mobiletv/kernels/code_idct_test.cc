#include "mobiletv/kernels/code_idct.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <array>

#include "mobiletv/codegen/kernel_testing.h"

namespace {

constexpr int kStride = 16;

// cos((2 x + 1) u pi / (2 size)), times sqrt(1 / 2) for u = 0.
double basis(int size, int x, int u) {
  static const auto cosines = [] {
    std::array<double, 32> cosines;
    for (int i = 0; i < 32; ++i) cosines[i] = cos(i * M_PI / 16);
    return cosines;
  }();
  return u == 0 ? M_SQRT1_2 : cosines[(2 * x + 1) * u * (8 / size) % 32];
}

// The inverse DCT by its definition, from the size x size lowest frequencies (8v + u) of an 8x8 block.
std::array<double, 64> transform(const std::array<int16_t, 64>& block, int size) {
  std::array<double, 64> half = {}, samples = {};
  for (int v = 0; v < size; ++v) {
    for (int x = 0; x < size; ++x) {
      for (int u = 0; u < size; ++u) half[8 * v + x] += block[8 * v + u] * basis(size, x, u) / 2;
    }
  }
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      for (int v = 0; v < size; ++v) samples[8 * y + x] += half[8 * v + x] * basis(size, y, v) / 2;
    }
  }
  return samples;
}

struct TestCase {
  explicit TestCase(const std::array<int16_t, 64>& block) : block(block) {
    for (int reduction = 0; reduction < 4; ++reduction) {
      const auto samples = transform(block, 8 >> reduction);
      for (int k = 0; k < 64; ++k) exact[reduction][k] = floor(samples[k] + 0.5 + 1e-9);
    }
  }
  std::array<int16_t, 64> block;
  std::array<int, 64> exact[4];  // rounded, by reduction
};

// Coefficients as coders make them: of random samples from -range to range, some of all frequencies, some of low ones.
// `extreme`: of samples at the ends of the range only, the first 64 with the signs of one frequency each.
std::vector<TestCase> make_cases(int count, int range, bool extreme) {
  std::minstd_rand random(range + extreme);
  std::vector<TestCase> cases;
  for (int i = 0; i < count; ++i) {
    const int frequencies = i % 4 ? 8 : 1 + i / 4 % 8;
    int samples[64];
    std::array<int16_t, 64> block = {};
    for (int k = 0; k < 64; ++k) {
      samples[k] = static_cast<int>(random() / 8 % (2 * range + 1)) - range;
      if (!extreme) continue;
      const double sign = i < 64 ? basis(8, k % 8, i % 8) * basis(8, k / 8, i / 8) : samples[k];
      samples[k] = sign < 0 ? -range : range;
    }
    for (int v = 0; v < frequencies; ++v) {
      for (int u = 0; u < frequencies; ++u) {
        double sum = 0;
        for (int k = 0; k < 64; ++k) sum += samples[k] * basis(8, k % 8, u) * basis(8, k / 8, v);
        block[8 * v + u] = std::clamp<int>(lrint(sum / 4), -2048, 2047);
      }
    }
    cases.emplace_back(block);
  }
  return cases;
}

// Runs one block and compares it with the formula. Returns the sum of the errors.
int run_case(const IdctKernel& kernel, const uint8_t (&permutation)[64], const TestCase& test, int mode,
             int reduction) {
  alignas(16) int16_t block[64] = {};
  uint32_t rows = 0;
  for (int i = 0; i < 64; ++i) {
    if (test.block[i] == 0) continue;
    block[permutation[i]] = test.block[i];
    rows |= 1 << (permutation[i] >> 3);
  }
  TestBlock picture(kStride * 12), before(picture);
  uint8_t* const dest = picture.data() + 2 * kStride + 4;
  run_checked(kernel, dest, kStride, block, rows);
  EXPECT_TRUE(std::all_of(block, block + 64, [](int16_t x) { return x == 0; }));

  const int size = 8 >> reduction;
  int errors = 0;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      uint8_t& sample = dest[y * kStride + x];
      const uint8_t old = before.data()[&sample - picture.data()];
      const int expected = std::clamp(test.exact[reduction][8 * y + x] + (mode == IDCT_ADD ? old : 0), 0, 255);
      EXPECT_LE(abs(sample - expected), 1) << "at " << x << ", " << y;
      errors += sample - expected;
      sample = old;
    }
  }
  EXPECT_TRUE(picture.same_as(before)) << "written outside";
  return errors;
}

// Whatever is too much for 16 bits saturates: strong residuals, and coefficients that no decoder should pass on.
TEST(CodeIdct, KeepsWhiteWhite) {
  std::vector<TestCase> cases = make_cases(400, 500, true);
  for (int16_t coefficient : {2048, 4096, 32767, -32768}) {
    std::array<int16_t, 64> block = {coefficient};
    cases.emplace_back(block);
  }
  on_each_processor([&] {
    if (!(code_cpu_caps & CPU_ARMV6)) return;
    for (IdctMode mode : {IDCT_PUT, IDCT_ADD}) {
      IdctKernel kernel;
      uint8_t permutation[64];
      code_build_idct(kernel, permutation, mode);
      for (const TestCase& test : cases) run_case(kernel, permutation, test, mode, 0);
    }
  });
}

TEST(CodeIdct, IsWithinOneOfTheFormula) {
  struct {
    std::vector<TestCase> cases;
    const char* name;
  } const sets[] = {{make_cases(200, 5, false), "faint"},
                    {make_cases(400, 128, false), "usual"},
                    {make_cases(200, 255, false), "strong"},
                    {make_cases(400, 255, true), "extreme"}};
  on_each_processor([&] {
    for (int reduction = 0; reduction < 4; ++reduction) {
      for (IdctMode mode : {IDCT_PUT, IDCT_ADD}) {
        IdctKernel kernel;
        uint8_t permutation[64];
        code_build_idct(kernel, permutation, mode, reduction);
        for (const auto& set : sets) {
          SCOPED_TRACE(testing::Message() << set.name << ", reduction " << reduction << ", mode " << mode);
          int errors = 0;
          for (const TestCase& test : set.cases) errors += run_case(kernel, permutation, test, mode, reduction);
          const double mean = double(errors) / (set.cases.size() << (2 * (3 - reduction)));
          EXPECT_LT(fabs(mean), 0.02);
          if (testing::Test::HasFailure()) return;
        }
      }
    }
  });
}

}  // namespace
