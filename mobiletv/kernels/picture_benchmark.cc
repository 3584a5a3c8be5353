// The kernels that convert and draw pictures beside plain loops that do the same.

#include <stdint.h>
#include <stdlib.h>

#include "mobiletv/codegen/cpu_caps.h"
#include "mobiletv/codegen/kernel_benchmark.h"
#include "mobiletv/kernels/code_blit.h"
#include "mobiletv/kernels/code_draw.h"
#include "mobiletv/kernels/code_png_paeth.h"

namespace {

constexpr int kWidth = 96, kHeight = 16, kStride = 4 * kWidth;
alignas(16) uint8_t dst[kStride * kHeight * 4], src[kStride * kHeight * 4];
uint32_t palette[256];

inline uint8_t clip(int value) { return std::clamp(value, 0, 255); }

// dst(x, y) = value(x, y)
template <typename T, typename Value>
inline void each(int width, int height, int step, int stride, Value value) {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) *reinterpret_cast<T*>(dst + y * stride + x * step) = value(x, y);
  }
}

inline uint32_t word(const uint8_t* place) { return *reinterpret_cast<const uint32_t*>(place); }

inline uint32_t exchange_red_and_blue(uint32_t pixel) {
  return (pixel & 0xFF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
}

inline uint32_t yuv_to_rgba(int x, int y) {
  const int luma = 76284 * (src[y * kStride + x] - 16);
  const uint8_t* chroma = src + (kHeight + y / 2) * kStride + x / 2;
  const int u = chroma[0] - 128, v = chroma[kStride / 2] - 128;
  const int red = (luma + 104595 * v) >> 16, green = (luma - 25625 * u - 53281 * v) >> 16,
            blue = (luma + 132252 * u) >> 16;
  return clip(red) | clip(green) << 8 | clip(blue) << 16;
}

// A loop indeed: the compiler would call the C library's memcpy.
[[gnu::noipa, gnu::optimize("no-tree-loop-distribute-patterns")]] void copy_plainly(int width, int height, int stride) {
  each<uint32_t>(width, height, 4, kStride, [=](int x, int y) { return word(src + y * stride + 4 * x); });
}

template <typename Plain>
void compare_blit(const char* name, BlitConfig config, Plain plain) {
  config.dst_stride = config.src_stride = kStride;
  if (config.src_width == 0) config.src_width = config.dst_width;
  if (config.src_height == 0) config.src_height = config.dst_height;
  uint8_t* const to[] = {dst, dst + kHeight * kStride, dst + kHeight * kStride + kStride / 2};
  const uint8_t* from[] = {src, src + kHeight * kStride, src + kHeight * kStride + kStride / 2};
  if (config.src_format.is_palette()) from[1] = reinterpret_cast<const uint8_t*>(palette);
  BlitKernel kernel;
  for (int i = 0; i < 2; ++i) {
    config.dst_distance[i] = to[i + 1] - to[i];
    config.src_distance[i] = from[i + 1] - from[i];
  }
  kernel.code_build(CodeBlit::blit_gen, &config, palette);
  compare_speed(
      name, [&] { kernel(dst, src); }, plain);
}

void compare_blits() {
  BlitConfig config = {};
  config.dst_width = kWidth;
  config.dst_height = kHeight;
  config.dst_format = PIX_RGBA;

  config.src_format = PIX_YUV420;
  compare_blit("YUV to RGBA", config, [] { each<uint32_t>(kWidth, kHeight, 4, kStride, yuv_to_rgba); });
  config.src_width = kWidth - 5;
  compare_blit("YUV to RGBA, a little wider", config, [] {
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0, place = 0; x < kWidth; ++x, place += 65536 * (kWidth - 5) / kWidth) {
        *reinterpret_cast<uint32_t*>(dst + y * kStride + 4 * x) = yuv_to_rgba(place >> 16, y);
      }
    }
  });
  config.src_width = 0;

  config.src_format = PIX_RGB32;
  const auto rgb = [](int x, int y) { return exchange_red_and_blue(word(src + y * kStride + 4 * x)); };
  compare_blit("RGB to RGBA", config, [&] { each<uint32_t>(kWidth, kHeight, 4, kStride, rgb); });
  config.src_format = PIX_RGB24;
  compare_blit("24 bits to RGBA", config, [] {
    each<uint32_t>(kWidth, kHeight, 4, kStride, [](int x, int y) {
      const uint8_t* pixel = src + y * kStride + 3 * x;
      return pixel[2] | pixel[1] << 8 | pixel[0] << 16;
    });
  });
  config.src_format = PIX_PALETTE;
  compare_blit("palette to RGBA", config, [] {
    each<uint32_t>(kWidth, kHeight, 4, kStride, [](int x, int y) { return palette[src[y * kStride + x]]; });
  });

  config.src_format = PIX_RGBA;
  compare_blit("RGBA, copied", config, [] { copy_plainly(kWidth, kHeight, kStride); });
  config.transform = BLIT_TRANSPOSE | BLIT_MIRROR;
  config.dst_width = config.dst_height = config.src_width = config.src_height = kHeight;
  compare_blit("RGBA, turned", config, [] {
    each<uint32_t>(kHeight, kHeight, 4, kStride,
                   [](int x, int y) { return word(src + (kHeight - 1 - x) * kStride + 4 * y); });
  });
  config.transform = BLIT_MIRROR;
  config.src_format = config.dst_format = PIX_GREY;
  compare_blit("grey, mirrored", config, [] {
    each<uint8_t>(kHeight, kHeight, 1, kStride, [](int x, int y) { return src[y * kStride + kHeight - 1 - x]; });
  });

  config = {};
  config.dst_width = kWidth;
  config.dst_height = kHeight;
  config.dst_format = PIX_YUV420;
  config.src_format = PIX_RGBA;
  compare_blit("RGBA to YUV", config, [] {
    each<uint8_t>(kWidth, kHeight, 1, kStride, [](int x, int y) {
      const uint8_t* pixel = src + y * kStride + 4 * x;
      return (8421 * pixel[0] + 16515 * pixel[1] + 3211 * pixel[2] + (16 << 15)) >> 15;
    });
    for (int y = 0; y < kHeight / 2; ++y) {
      for (int x = 0; x < kWidth / 2; ++x) {
        const uint8_t* pixel = src + 2 * y * kStride + 8 * x;
        uint8_t* chroma = dst + (kHeight + y) * kStride + x;
        chroma[0] = (-4850 * pixel[0] - 9535 * pixel[1] + 14385 * pixel[2] + (128 << 15)) >> 15;
        chroma[kStride / 2] = (14385 * pixel[0] - 12059 * pixel[1] - 2327 * pixel[2] + (128 << 15)) >> 15;
      }
    }
  });
}

constexpr uint32_t kColor = 0x336699;

// These know the width, height and colour only when they are called, as the kernels do.
[[gnu::noipa]] void fill_plainly(int width, int height, uint32_t color) {
  each<uint32_t>(width, height, 4, kStride, [=](int, int) { return color; });
}

[[gnu::noipa]] void write_plainly(const uint8_t* coverage, int width, int height, int stride, uint32_t color) {
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint32_t part = coverage[y * stride + x] + 1;
      uint32_t& pixel = *reinterpret_cast<uint32_t*>(dst + y * kStride + 4 * x);
      if (part == 1) continue;
      const uint32_t others = (color & 0xFF00FF) * part + (pixel & 0xFF00FF) * (256 - part);
      const uint32_t green = (color & 0xFF00) * part + (pixel & 0xFF00) * (256 - part);
      pixel = (others >> 8 & 0xFF00FF) | (green >> 8 & 0xFF00);
    }
  }
}

[[gnu::noipa]] void draw_plainly(const uint32_t* pattern, int width, int count, uint32_t color) {
  for (int y = 0; y < count; ++y) {
    for (int x = 0; x < width; ++x) {
      if (pattern[y] >> x & 1) *reinterpret_cast<uint32_t*>(dst + y * kStride + 4 * x) = color;
    }
  }
}

void compare_drawing() {
  constexpr FrameLayout kFrame = {4, kStride, PIX_RGB32};
  FillRectKernel fill;
  code_build_fill_rect(fill, kFrame, FILL_SOLID);
  compare_speed(
      "rectangle", [&] { fill(dst, 90, kHeight, kColor); }, [] { fill_plainly(90, kHeight, kColor); });
  DrawBmpKernel copy;
  code_build_draw_bmp(copy, kFrame, BITMAP_COPY);
  compare_speed(
      "bitmap", [&] { copy(dst, src, 90, kHeight, kStride, 0); }, [] { copy_plainly(90, kHeight, kStride); });
  DrawCharKernel write;
  code_build_draw_char(write, kFrame);
  static uint8_t coverage[16 * kHeight];
  for (int i = 0; i < 16 * kHeight; ++i) coverage[i] = i % 16 < 8 ? 0 : i % 16 < 12 ? 144 : 255;
  compare_speed(
      "character", [&] { write(dst, coverage, 16, kHeight, 16, kColor); },
      [] { write_plainly(coverage, 16, kHeight, 16, kColor); });
  DrawPatternKernel draw;
  code_build_draw_pattern(draw, kFrame, 0);
  static const uint32_t pattern[] = {0x1C, 0x38, 0x70, 0x38, 0x1C, 0x0E, 0x07};
  compare_speed(
      "pattern", [&] { draw(dst, pattern, 8, 7, kColor); }, [] { draw_plainly(pattern, 8, 7, kColor); });
}

void compare_paeth() {
  constexpr int kBytes = 3 * kWidth;
  PngPaethKernel paeth;
  code_build_png_paeth(paeth, 3, kBytes);
  compare_speed(
      "PNG filter", [&] { paeth(src + kBytes + 3); },
      [] {
        for (uint8_t* byte = src + kBytes + 3; byte < src + 2 * kBytes; ++byte) {
          const int a = byte[-3], b = byte[-kBytes], c = byte[-kBytes - 3];
          const int to_a = abs(b - c), to_b = abs(a - c), to_c = abs(a + b - 2 * c);
          *byte += to_a <= to_b && to_a <= to_c ? a : to_b <= to_c ? b : c;
        }
      });
}

}  // namespace

int main() {
  for (uint8_t& sample : src) sample = rand() >> 8;
  for (uint32_t& color : palette) color = rand() & 0xFFFFFF;
  const uint32_t caps = code_cpu_caps;
  for (uint32_t variant : {0u, CPU_ARMV5TE | CPU_ARMV6, caps}) {
    printf("capabilities %u\n", variant);
    code_cpu_caps = variant;
    compare_blits();
    compare_drawing();
    compare_paeth();
  }
}
