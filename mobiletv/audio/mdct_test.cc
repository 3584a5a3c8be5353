#include "mobiletv/audio/mdct.h"

#include <gtest/gtest.h>
#include <math.h>

#include <random>
#include <vector>

#include "mobiletv/audio/fixed_point.h"
#include "mobiletv/audio/pow43_table.h"

namespace {

std::vector<int32_t> random_sound(int count, int largest) {
  std::minstd_rand random(count);
  std::vector<int32_t> sound(count);
  for (int32_t& sample : sound) sample = static_cast<int>(random() % (2 * largest)) - largest;
  return sound;
}

double decibel(double signal, double noise) { return 10 * log10(signal / noise); }

// Some results of each length against the sums of cosines.
TEST(MdctTest, FollowsTheFormulas) {
  constexpr int kTurn = 4 << 16;
  std::vector<double> cosines(kTurn);
  for (int i = 0; i < kTurn; ++i) cosines[i] = cos(2 * M_PI * i / kTurn);
  for (int nbits = 6; nbits <= 16; ++nbits) {
    const int n = 1 << nbits, step = kTurn / (4 * n);
    const auto basis = [&](uint32_t t, uint32_t k) {
      return cosines[(2 * t + 1 + n / 2) * (2 * k + 1) * step % kTurn];
    };
    for (bool inverse : {false, true}) {
      const std::vector<int32_t> input = random_sound(inverse ? n / 2 : n, 32768);
      std::vector<int32_t> output(inverse ? n : n / 2);
      FFTContext context;
      ff_mdct_init(&context, nbits, inverse);
      (inverse ? ff_imdct_calc : ff_mdct_calc)(context, output.data(), input.data());

      double signal = 0, noise = 0;
      for (size_t i = 0; i < output.size(); i += 1 + output.size() / 50) {
        double sum = 0;
        for (size_t j = 0; j < input.size(); ++j) sum += inverse ? -input[j] * basis(i, j) : input[j] * basis(j, i);
        signal += sum * sum;
        noise += (sum - output[i]) * (sum - output[i]);
      }
      EXPECT_GT(decibel(signal, noise), 75) << n << (inverse ? " inverse" : " forward");
    }
  }
}

// What the header promises to whoever puts the parts together.
TEST(MdctTest, OverlappedBlocksGiveTheSoundBack) {
  constexpr int kHalf = 256;
  int32_t windows[2][kHalf];
  sine_window_init(windows[0], kHalf);
  ff_kbd_window_init(windows[1], 4, kHalf, 0x1p31);
  FFTContext forward, inverse;
  ff_mdct_init(&forward, 9, false);
  ff_mdct_init(&inverse, 9, true);
  const std::vector<int32_t> sound = random_sound(4 * kHalf, 32768);
  for (const int32_t* window : windows) {
    int32_t overlap[kHalf / 2] = {}, output[kHalf];
    for (int start = 0; start <= 2 * kHalf; start += kHalf) {
      int32_t input[2 * kHalf], coefficients[kHalf], block[kHalf];
      for (int i = 0; i < kHalf; ++i) {
        input[i] = mul_fixed<31>(sound[start + i] * 16, window[i]);
        input[kHalf + i] = mul_fixed<31>(sound[start + kHalf + i] * 16, window[kHalf - 1 - i]);
      }
      ff_mdct_calc(forward, coefficients, input);
      ff_imdct_half(inverse, block, coefficients);
      vector_mul_window(output, overlap, block, window, kHalf / 2);
      std::copy(block + kHalf / 2, block + kHalf, overlap);
      for (int i = 0; start > 0 && i < kHalf; ++i) {
        ASSERT_NEAR(output[i] / (-8.0 * kHalf), sound[start + i], 1) << start + i;
      }
    }
  }
}

TEST(Pow43TableTest, PowersOfFourThirds) {
  static Pow43Table<8206> table;
  for (int value : {1, 2, 7, 100, 4095, 8206}) {
    for (int exponent = -90; exponent < 40; ++exponent) {
      const double power = pow(value, 4 / 3.0) * exp2(exponent / 4.0 + 23);
      const int32_t expected = power < 0x1p31 ? power : power < 0x1p32 ? INT32_MAX : 0;
      EXPECT_NEAR(table.pow43_calc(value, exponent, 23), expected, 1 + expected * 0x1p-25) << value << " " << exponent;
    }
  }
}

}  // namespace
