// The kernels of motion compensation and deblocking beside plain loops that do the same, on noise.

#include <stdint.h>
#include <stdlib.h>

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/codegen/kernel_benchmark.h"
#include "mobiletv/kernels/code_chroma_mc264.h"
#include "mobiletv/kernels/code_db264.h"
#include "mobiletv/kernels/code_mc264.h"
#include "mobiletv/kernels/code_mc_wmv.h"

namespace {

constexpr int kStride = 64, kSize = kStride * 32;
alignas(16) uint8_t dst[kSize], picture[kSize], rows[kSize];
int16_t* const sums = reinterpret_cast<int16_t*>(rows);
uint8_t* const src = picture + 4 * kStride + 17;

inline uint8_t clip(int value) { return std::clamp(value, 0, 255); }

// d(x, y) = value(x, y) for a block.
template <typename T = uint8_t, typename Value>
inline void each(int width, int height, uint8_t* block, Value value) {
  for (int y = 0; y < height; ++y) {
    T* row = reinterpret_cast<T*>(block + y * kStride);
    for (int x = 0; x < width; ++x) row[x] = value(x, y);
  }
}

template <typename T>
inline int six_taps(const T* s, int step) {
  return s[-2 * step] - 5 * s[-step] + 20 * s[0] + 20 * s[step] - 5 * s[2 * step] + s[3 * step];
}

inline int four_taps(const uint8_t* s, int step) {
  return clip((9 * (s[0] + s[step]) - s[-step] - s[2 * step] + 8) >> 4);
}

// The loops know the stride, as the kernels do, but not these arguments.
template <int width>
[[gnu::noipa]] void chroma_plainly(int right, int down, int height) {
  const int a = (8 - right) * (8 - down), b = right * (8 - down), c = (8 - right) * down, d = right * down;
  for (int plane : {0, kStride / 2}) {
    each(width, height, dst + plane, [=](int x, int y) {
      const uint8_t* s = src + plane + y * kStride + x;
      return (a * s[0] + b * s[1] + c * s[kStride] + d * s[kStride + 1] + 32) >> 6;
    });
  }
}

template <int across, int along>
[[gnu::noipa]] void deblock_plainly(uint8_t* pix, int alpha, int beta, int tc0) {
  for (int i = 0; i < 16; ++i, pix += along) {
    const int p2 = pix[-3 * across], p1 = pix[-2 * across], p0 = pix[-across];
    const int q0 = pix[0], q1 = pix[across], q2 = pix[2 * across];
    if (abs(p0 - q0) >= alpha || abs(p1 - p0) >= beta || abs(q1 - q0) >= beta) continue;
    int tc = tc0;
    if (abs(p2 - p0) < beta) {
      pix[-2 * across] = p1 + std::clamp(((p2 + ((p0 + q0 + 1) >> 1)) >> 1) - p1, -tc0, tc0);
      ++tc;
    }
    if (abs(q2 - q0) < beta) {
      pix[across] = q1 + std::clamp(((q2 + ((p0 + q0 + 1) >> 1)) >> 1) - q1, -tc0, tc0);
      ++tc;
    }
    const int change = std::clamp((4 * (q0 - p0) + p1 - q1 + 4) >> 3, -tc, tc);
    pix[-across] = clip(p0 + change);
    pix[0] = clip(q0 - change);
  }
}

template <int width>
void compare_chroma(const char* name) {
  ChromaKernel chroma;
  code_build_chroma_mc(chroma, width, false, CHROMA_ROUND, kStride);
  compare_speed(
      name, [&] { chroma(dst, src, chroma_position(3, 5, width), kStride, kStride / 2); },
      [] { chroma_plainly<width>(3, 5, width); });
}

void compare_motion() {
  McompKernel half;
  code_build_mcomp(half, MC_ROUND | MC_EXACT_XY, 16, 3);
  compare_speed(
      "half a sample right and down", [&] { half(dst, src, kStride, 16); },
      [] {
        each(16, 16, dst, [](int x, int y) {
          const uint8_t* s = src + y * kStride + x;
          return (s[0] + s[1] + s[kStride] + s[kStride + 1] + 2) >> 2;
        });
      });

  CodeMC264 motion;
  motion.build(kStride);
  compare_speed(
      "H.264 half a sample right", [&] { motion[16].across[2](dst, src, kStride, 16); },
      [] { each(16, 16, dst, [](int x, int y) { return clip((six_taps(src + y * kStride + x, 1) + 16) >> 5); }); });
  compare_speed(
      "H.264 half a sample down", [&] { motion[16].down[2](dst, src, kStride, 16); },
      [] {
        each(16, 16, dst, [](int x, int y) { return clip((six_taps(src + y * kStride + x, kStride) + 16) >> 5); });
      });
  compare_speed(
      "H.264 centre",
      [&] {
        motion[16].sums[2](sums, src, kStride, 21);
        motion[16].from_sums[2](dst, sums, kStride, 16);
      },
      [] {
        each<int16_t>(16, 21, rows, [](int x, int y) { return six_taps(src + (y - 2) * kStride + x, 1); });
        each(16, 16, dst,
             [](int x, int y) { return clip((six_taps(sums + (y + 2) * kStride / 2 + x, kStride / 2) + 512) >> 10); });
      });

  compare_chroma<8>("chroma, both planes");
  compare_chroma<4>("chroma, 4 columns");
  compare_chroma<2>("chroma, 2 columns");

  McWmvKernel wmv;
  code_build_mc_wmv(wmv, 6, kStride);
  compare_speed(
      "WMV2 half a sample right and down", [&] { wmv(dst, src); },
      [] {
        each(16, 19, rows, [](int x, int y) { return four_taps(src + (y - 1) * kStride + x, 1); });
        each(16, 16, dst, [](int x, int y) { return four_taps(rows + (y + 1) * kStride + x, kStride); });
      });
}

template <int across, int along>
void compare_deblocking(const char* name) {
  static const int8_t tc0[] = {-1, 2, 3, 4};
  LumaDeblockKernel deblock;
  code_build_luma_deblock(deblock, across, along);
  compare_speed(
      name, [&] { deblock(src, 0x01010101, 40, 10, tc0, kStride); },
      [&] { deblock_plainly<across, along>(src, 40, 10, 2); });
}

}  // namespace

int main() {
  for (uint8_t& sample : picture) sample = 100 + rand() % 12;
  const uint32_t caps = code_cpu_caps;
  for (uint32_t variant : {0u, CPU_ARMV5TE | CPU_ARMV6, caps}) {
    printf("capabilities %u\n", variant);
    code_cpu_caps = variant;
    compare_motion();
    compare_deblocking<1, kStride>("deblocking, vertical edge");
    compare_deblocking<kStride, 1>("deblocking, horizontal edge");
  }
}
