// Transforms of WMV, H.264, JPEG and MPEG audio. The formulas of most stand in FFmpeg too, as plain functions.

#include <math.h>
#include <stddef.h>

#include <algorithm>

#include "mobiletv/base/av_flags.h"
#include "mobiletv/codegen/kernel_testing.h"
#include "mobiletv/kernels/code_fdct.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_264.h"
#include "mobiletv/kernels/code_idct_wmv.h"
#include "mobiletv/kernels/code_mpa_synth.h"

extern "C" {
void ff_h264_idct_add_8_c(uint8_t* dst, int16_t* block, int stride);
void ff_h264_idct8_add_8_c(uint8_t* dst, int16_t* block, int stride);
void ff_wmv2dsp_init(void** functions);
void ff_fdct_ifast(int16_t* block);
extern const int32_t ff_mpa_enwindow[257];
}

namespace {

constexpr int kStride = 16;

TEST(CodeTransforms, H264MatchesFFmpeg) {
  on_each_processor([] {
    for (int size : {4, 8}) {
      SCOPED_TRACE(testing::Message() << "size " << size);
      Idct264Kernel kernel;
      code_build_idct_264(kernel, size);
      std::minstd_rand random(size);
      for (int i = 0; i < 500; ++i) {
        alignas(16) int16_t block[64] = {}, copy[64];
        for (int k = 0; k < size * size; ++k) {
          if (i % 2 || k % 7 == 0) block[k] = static_cast<int>(random() / 8 % 401) - 200;
        }
        if (i % 4 == 0) block[0] = (static_cast<int>(random() / 8 % 1001) - 500) * 64;
        memcpy(copy, block, sizeof block);
        TestBlock picture(kStride * 12, i), expected(picture);
        run_checked(kernel, picture.data() + 2 * kStride + 4, block, kStride);
        (size == 4 ? ff_h264_idct_add_8_c : ff_h264_idct8_add_8_c)(expected.data() + 2 * kStride + 4, copy, kStride);
        ASSERT_TRUE(picture.same_as(expected)) << "block " << i;
        ASSERT_EQ(0, memcmp(block, copy, sizeof block)) << "not cleared";
      }
    }
  });
}

// The orthonormal inverse DCT of width x height coefficients in rows of 8.
void transform(const int16_t* block, int width, int height, double* samples) {
  const auto basis = [](int size, int x, int u) {
    return sqrt((u ? 2.0 : 1.0) / size) * cos((2 * x + 1) * u * M_PI / (2 * size));
  };
  double half[64] = {};
  for (int i = 0; i < 64; ++i) {
    const int v = i / 8, x = i % 8;
    for (int u = 0; u < width && v < height; ++u) half[i] += block[8 * v + u] * basis(width, x, u);
  }
  for (int i = 0; i < 64; ++i) {
    samples[i] = 0;
    for (int v = 0; v < height; ++v) samples[i] += half[8 * v + i % 8] * basis(height, i / 8, v);
  }
}

TEST(CodeTransforms, WmvIsWithinOneOfTheFormula) {
  struct {
    IDCT_ALGO algorithm;
    int width, height, stride;
    IdctMode mode;
  } const kKernels[] = {{IDCT_WMV1, 8, 8, kStride, IDCT_PUT}, {IDCT_WMV1, 8, 8, kStride, IDCT_ADD},
                        {IDCT_WMV2, 8, 8, kStride, IDCT_PUT}, {IDCT_WMV2, 8, 8, kStride, IDCT_ADD},
                        {IDCT_WMV2, 8, 8, 0, IDCT_PUT},       {IDCT_WMV2, 8, 4, kStride, IDCT_ADD},
                        {IDCT_WMV2, 4, 8, kStride, IDCT_ADD}, {IDCT_WMV2, 4, 4, kStride, IDCT_ADD}};
  constexpr int kBlocks = 60;
  int16_t blocks[kBlocks][64];
  std::minstd_rand random(1);
  for (int16_t(&block)[64] : blocks) {
    for (int16_t& x : block) x = static_cast<int>(random() / 8 % 301) - 150;
    block[0] *= 8;
  }
  for (const auto& test : kKernels) {
    SCOPED_TRACE(testing::Message() << "algorithm " << test.algorithm << ", " << test.width << " x " << test.height
                                    << ", stride " << test.stride << ", mode " << test.mode);
    double exact[kBlocks][64];
    for (int i = 0; i < kBlocks; ++i) transform(blocks[i], test.width, test.height, exact[i]);
    on_each_processor([&] {
      IdctWmvKernel kernel;
      code_build_idct_wmv(kernel, test.algorithm, test.width, test.height, test.stride, test.mode);
      for (int i = 0; i < kBlocks; ++i) {
        TestBlock picture(kStride * 12, i), before(picture);
        alignas(16) int16_t block[64];
        memcpy(block, blocks[i], sizeof block);
        uint8_t* const dest = picture.data() + 2 * kStride + 3;
        run_checked(kernel, dest, 0, block);
        for (int k = 0; k < 64; ++k) {
          const int x = k % 8, y = k / 8;
          if (x >= test.width || y >= test.height) {
            ASSERT_EQ(blocks[i][k], block[k]);
            continue;
          }
          const double sample = exact[i][k];
          if (!test.stride) {
            ASSERT_NEAR(sample, block[k], 1.5);
            continue;
          }
          ASSERT_EQ(0, block[k]);
          uint8_t& result = dest[y * kStride + x];
          const uint8_t old = before.data()[&result - picture.data()];
          ASSERT_NEAR(std::clamp(sample + (test.mode == IDCT_ADD ? old : 0), 0.0, 255.0), result, 1.5);
          result = old;
        }
        ASSERT_TRUE(picture.same_as(before));
      }
    });
  }
}

TEST(CodeTransforms, Wmv2MatchesFFmpeg) {
  void* functions[64] = {};
  ff_wmv2dsp_init(functions);
  on_each_processor([&] {
    for (IdctMode mode : {IDCT_PUT, IDCT_ADD}) {
      IdctWmvKernel kernel;
      code_build_idct_wmv(kernel, IDCT_WMV2, 8, 8, kStride, mode);
      const auto reference = reinterpret_cast<void (*)(uint8_t*, ptrdiff_t, int16_t*)>(functions[mode == IDCT_PUT]);
      std::minstd_rand random(1);
      for (int i = 0; i < 300; ++i) {
        alignas(16) int16_t block[64] = {}, copy[64];
        const int range = 10 << i % 8;
        for (int k = 0; k < 64; ++k) block[k] = static_cast<int>(random() / 8 % (2 * range + 1)) - range;
        memcpy(copy, block, sizeof block);
        TestBlock picture(kStride * 12, i), expected(picture);
        run_checked(kernel, picture.data() + 2 * kStride + 4, 0, block);
        reference(expected.data() + 2 * kStride + 4, kStride, copy);
        ASSERT_TRUE(picture.same_as(expected)) << "mode " << mode << ", block " << i;
      }
    }
  });
}

TEST(CodeTransforms, WmvDoesNothingWhenSwitchedOff) {
  av_flags |= AV_FLAG_NO_IDCT;
  IdctWmvKernel kernel;
  code_build_idct_wmv(kernel, IDCT_WMV2, 8, 8, kStride, IDCT_PUT);
  av_flags &= ~AV_FLAG_NO_IDCT;
  TestBlock picture(kStride * 8), block(128), same_picture(picture), same_block(block);
  kernel(picture.data(), 0, reinterpret_cast<int16_t*>(block.data()));
  EXPECT_TRUE(picture.same_as(same_picture));
  EXPECT_TRUE(block.same_as(same_block));
}

TEST(CodeTransforms, FdctMatchesFFmpeg) {
  on_each_processor([] {
    FdctKernel kernel;
    code_build_fdct(kernel);
    for (int i = 0; i < 500; ++i) {
      TestBlock samples(kStride * 8, i), block(160, i), expected(block);
      int16_t coefficients[64];
      for (int k = 0; k < 64; ++k) {
        uint8_t& sample = samples.data()[k / 8 * kStride + k % 8];
        if (i % 2) sample = sample & 1 ? 255 : 0;
        coefficients[k] = sample;
      }
      ff_fdct_ifast(coefficients);
      memcpy(expected.data() + 16, coefficients, sizeof coefficients);
      run_checked(kernel, reinterpret_cast<int16_t*>(block.data() + 16), samples.data(), kStride);
      ASSERT_TRUE(block.same_as(expected));
    }
  });
}

// The synthesis filter as the standard describes it.
class Synthesis {
 public:
  // Coefficient i of the window, from the half of it that FFmpeg has.
  static double window(int i) {
    if (i > 256) return i % 64 ? -window(512 - i) : window(512 - i);
    return ff_mpa_enwindow[i] / 65536.0;
  }

  void run(const double* subbands, double* samples) {
    std::copy_backward(v_, v_ + 960, v_ + 1024);
    for (int i = 0; i < 64; ++i) {
      v_[i] = 0;
      for (int k = 0; k < 32; ++k) v_[i] += cos((16 + i) * (2 * k + 1) * M_PI / 64) * subbands[k];
    }
    for (int j = 0; j < 32; ++j) {
      samples[j] = 0;
      for (int i = 0; i < 16; ++i) samples[j] += v_[i / 2 * 128 + i % 2 * 96 + j] * window(32 * i + j);
    }
  }

 private:
  double v_[1024] = {};
};

TEST(CodeTransforms, AudioSynthesisIsWithinOneOfTheStandard) {
  constexpr int kCalls = 40;
  std::minstd_rand random(1);
  int32_t subbands[kCalls][32];
  double exact[kCalls][32];
  Synthesis synthesis;
  for (int i = 0; i < kCalls; ++i) {
    double input[32];
    const double volume = i < 30 ? 0.1 : 2;  // the last calls exceed the range of samples
    for (int k = 0; k < 32; ++k) {
      input[k] = volume * (random() / 1073741824.0 - 1);
      subbands[i][k] = lrint(ldexp(input[k], 23));
    }
    synthesis.run(input, exact[i]);
  }
  static int32_t window[16][64];
  for (int i = 0; i < 512; ++i) {
    const int k = i % 32 <= 16 ? i : (i ^ 15) + 1;
    window[i % 16][i / 16] = window[i % 16][i / 16 + 32] = ldexp(Synthesis::window(k) * (k % 64 > 15 ? -1 : 1), 30);
  }
  on_each_processor([&] {
    for (int channels : {1, 2}) {
      SCOPED_TRACE(channels);
      MpaSynthKernel kernel;
      code_build_mpa_synth(kernel, channels);
      int32_t history[512] = {};
      for (int i = 0, position = 0; i < kCalls; ++i, position = (position - 2) & 31) {
        TestBlock sound(256, i), before(sound);
        run_checked(kernel, reinterpret_cast<int16_t*>(sound.data() + 16), subbands[i], history, position, window);
        for (int k = 0; k < 32; ++k) {
          int16_t sample;
          const int place = 16 + 2 * channels * k;
          memcpy(&sample, sound.data() + place, 2);
          ASSERT_NEAR(std::clamp(floor(exact[i][k] * 32768), -32768.0, 32767.0), sample, 1) << i << ", " << k;
          memcpy(sound.data() + place, before.data() + place, 2);
        }
        ASSERT_TRUE(sound.same_as(before));
      }
    }
  });
}

}  // namespace
