// The kernels of transforms and of audio synthesis beside plain loops that do the same.

#include <math.h>
#include <stdint.h>
#include <string.h>

#include <array>

#include "mobiletv/codegen/kernel_benchmark.h"
#include "mobiletv/kernels/code_fdct.h"
#include "mobiletv/kernels/code_idct.h"
#include "mobiletv/kernels/code_idct_264.h"
#include "mobiletv/kernels/code_idct_wmv.h"
#include "mobiletv/kernels/code_mpa_synth.h"

namespace {

constexpr int kStride = 64;
alignas(16) uint8_t picture[kStride * 8];
alignas(16) int16_t block[64];

uint8_t clip(int value) { return std::clamp(value, 0, 255); }

void split(int& a, int& b) {
  const int sum = a + b;
  b = a - b;
  a = sum;
}

void rotate(int& a, int& b, int s, int c) {
  const int t = s * (a + b);
  a = (c - s) * a + t;
  b = t - (c + s) * b;
}

struct Dct {
  // Samples with 11 more fractional bits than the frequencies.
  static void inverse(int (&x)[8], int rounding) {
    rotate(x[1], x[7], 565, 2841);
    rotate(x[5], x[3], 2408, 1609);
    rotate(x[2], x[6], 1108, 2676);
    split(x[1], x[5]);
    split(x[7], x[3]);
    split(x[5], x[3]);
    x[5] = (x[5] >> 8) * 181;
    x[3] = (x[3] >> 8) * 181;
    x[0] = (x[0] << 11) + rounding;
    x[4] <<= 11;
    split(x[0], x[4]);
    split(x[0], x[2]);
    split(x[4], x[6]);
    split(x[0], x[1]);
    split(x[4], x[5]);
    split(x[2], x[7]);
    split(x[6], x[3]);
    const int samples[8] = {x[0], x[4], x[6], x[2], x[7], x[3], x[5], x[1]};
    memcpy(x, samples, sizeof x);
  }

  static void inverse(int (&x)[4], int rounding) {
    rotate(x[1], x[3], 4433, 10703);
    x[0] = (x[0] << 13) + rounding;
    x[2] <<= 13;
    split(x[0], x[2]);
    split(x[0], x[1]);
    split(x[2], x[3]);
    const int samples[4] = {x[0], x[2], x[3], x[1]};
    memcpy(x, samples, sizeof x);
  }
};

struct H264 {
  static void inverse(int (&x)[4], int rounding) {
    x[0] += rounding;
    const int e = x[0] + x[2], f = x[0] - x[2], g = (x[1] >> 1) - x[3], h = x[1] + (x[3] >> 1);
    x[0] = e + h;
    x[1] = f + g;
    x[2] = f - g;
    x[3] = e - h;
  }

  static void inverse(int (&x)[8], int rounding) {
    x[0] += rounding;
    const int a0 = x[0] + x[4], a4 = x[0] - x[4], a2 = (x[2] >> 1) - x[6], a6 = x[2] + (x[6] >> 1);
    const int a1 = x[5] - x[3] - x[7] - (x[7] >> 1), a3 = x[1] + x[7] - x[3] - (x[3] >> 1);
    const int a5 = x[7] - x[1] + x[5] + (x[5] >> 1), a7 = x[3] + x[5] + x[1] + (x[1] >> 1);
    int b0 = a0 + a6, b2 = a4 + a2, b4 = a4 - a2, b6 = a0 - a6;
    int b1 = a1 + (a7 >> 2), b7 = a7 - (a1 >> 2), b3 = a3 + (a5 >> 2), b5 = (a3 >> 2) - a5;
    split(b0, b7);
    split(b2, b5);
    split(b4, b3);
    split(b6, b1);
    const int samples[8] = {b0, b2, b4, b6, b1, b3, b5, b7};
    memcpy(x, samples, sizeof x);
  }
};

template <typename Transform, int size>
void inverse_plainly(int row_shift, int column_shift, bool add) {
  for (int y = 0; y < size; ++y) {
    int x[size];
    for (int i = 0; i < size; ++i) x[i] = block[size * y + i];
    Transform::inverse(x, row_shift ? 1 << row_shift >> 1 : 0);
    for (int i = 0; i < size; ++i) block[size * y + i] = x[i] >> row_shift;
  }
  for (int column = 0; column < size; ++column) {
    int x[size];
    for (int i = 0; i < size; ++i) x[i] = block[size * i + column];
    Transform::inverse(x, 1 << column_shift >> 1);
    for (int i = 0; i < size; ++i) {
      uint8_t& sample = picture[kStride * i + column];
      sample = clip((x[i] >> column_shift) + (add ? sample : 0));
    }
  }
  memset(block, 0, sizeof block);
}

void forward8(int (&x)[8]) {
  for (int i = 0; i < 4; ++i) split(x[i], x[7 - i]);
  split(x[0], x[3]);
  split(x[1], x[2]);
  split(x[0], x[1]);
  x[2] = (x[2] + x[3]) * 181 >> 8;
  split(x[3], x[2]);
  const int a = x[4] + x[5], b = x[5] + x[6], c = x[6] + x[7], z = (a - c) * 98 >> 8;
  int p = (a * 139 >> 8) + z, q = (c * 334 >> 8) + z, r = b * 181 >> 8;
  split(x[7], r);
  split(r, p);
  split(x[7], q);
  const int frequencies[8] = {x[0], x[7], x[3], p, x[1], r, x[2], q};
  memcpy(x, frequencies, sizeof x);
}

void forward_plainly() {
  for (int y = 0; y < 8; ++y) {
    int x[8];
    for (int i = 0; i < 8; ++i) x[i] = picture[kStride * y + i];
    forward8(x);
    for (int i = 0; i < 8; ++i) block[8 * y + i] = x[i];
  }
  for (int column = 0; column < 8; ++column) {
    int x[8];
    for (int i = 0; i < 8; ++i) x[i] = block[8 * i + column];
    forward8(x);
    for (int i = 0; i < 8; ++i) block[8 * i + column] = x[i];
  }
}

int multiply(int a, int b) { return static_cast<int64_t>(a) * b >> 32; }

// The DCT of n points by two of half the size.
template <int n>
void dct(int* x) {
  if constexpr (n > 1) {
    static const auto factors = [] {
      std::array<int, n / 2> result;
      for (int i = 0; i < n / 2; ++i) result[i] = ldexp(0.5 / cos((2 * i + 1) * M_PI / (2 * n)), 27);
      return result;
    }();
    int a[n / 2], b[n / 2 + 1];
    for (int i = 0; i < n / 2; ++i) {
      a[i] = x[i] + x[n - 1 - i];
      b[i] = multiply(x[i] - x[n - 1 - i], factors[i]) << 5;
    }
    b[n / 2] = 0;
    dct<n / 2>(a);
    dct<n / 2>(b);
    for (int i = 0; i < n / 2; ++i) {
      x[2 * i] = a[i];
      x[2 * i + 1] = b[i] + b[i + 1];
    }
  }
}

int subbands[32], history[16][32], window[16][64];
int16_t sound[32];

void synthesise_plainly(int position) {
  int x[32];
  memcpy(x, subbands, sizeof x);
  dct<32>(x);
  for (int k = 0; k < 16; ++k) {
    history[k][(position - 1) & 31] = x[k ? 16 - k : 0];
    history[k][position] = x[16 + k];
  }
  for (int k = 0; k < 16; ++k) {
    const int* w = window[k] + 32 - (position & 28);
    const int* h = history[k] + (position & 2);
    int a = 0, b = 0;
    for (int i = 0; i < 30; i += 4, w += 4, h += 4) {
      a += multiply(w[0], h[0]) + multiply(w[2], h[1]);
      b += multiply(w[1], h[0]) + multiply(w[3], h[1]);
    }
    sound[k] = std::clamp(a >> 6, -32768, 32767);
    sound[(32 - k) & 31] = std::clamp(b >> 6, -32768, 32767);
  }
}

void compare_all() {
  const auto compare_idct = [](const char* name, IdctMode mode, int reduction, auto plain) {
    IdctKernel kernel;
    uint8_t permutation[64];
    code_build_idct(kernel, permutation, mode, reduction);
    compare_speed(
        name, [&] { kernel(picture, kStride, block, 0xFF); }, plain);
  };
  compare_idct("inverse DCT, put", IDCT_PUT, 0, [] { inverse_plainly<Dct, 8>(8, 17, false); });
  compare_idct("inverse DCT, add", IDCT_ADD, 0, [] { inverse_plainly<Dct, 8>(8, 17, true); });
  compare_idct("inverse DCT to 4 x 4", IDCT_PUT, 1, [] { inverse_plainly<Dct, 4>(11, 18, false); });

  IdctWmvKernel wmv;
  code_build_idct_wmv(wmv, IDCT_WMV2, 8, 8, kStride, IDCT_ADD);
  compare_speed(
      "WMV2 8 x 8", [&] { wmv(picture, 0, block); }, [] { inverse_plainly<Dct, 8>(8, 17, true); });
  Idct264Kernel h264;
  code_build_idct_264(h264, 8);
  compare_speed(
      "H.264 8 x 8", [&] { h264(picture, block, kStride); }, [] { inverse_plainly<H264, 8>(0, 6, true); });
  code_build_idct_264(h264, 4);
  compare_speed(
      "H.264 4 x 4", [&] { h264(picture, block, kStride); }, [] { inverse_plainly<H264, 4>(0, 6, true); });
  FdctKernel fdct;
  code_build_fdct(fdct);
  compare_speed(
      "forward DCT", [&] { fdct(block, picture, kStride); }, forward_plainly);
  MpaSynthKernel synthesise;
  code_build_mpa_synth(synthesise, 1);
  compare_speed(
      "audio synthesis", [&] { synthesise(sound, subbands, history[0], 6, window); }, [] { synthesise_plainly(6); });
}

}  // namespace

int main() { compare_all(); }
