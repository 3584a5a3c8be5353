#include "mobiletv/kernels/code_draw.h"

#include <stdlib.h>

#include <functional>
#include <memory>

#include "mobiletv/codegen/kernel_testing.h"

namespace {

// How a frame buffer runs: right or left, down or up, or turned by a quarter; and where its components lie.
struct Layout : FrameLayout {
  int bits[3], low[3];
};
constexpr Layout kLayouts[] = {
    {4, 256, PIX_RGB32, {8, 8, 8}, {16, 8, 0}},   {-4, 256, PIX_RGBA, {8, 8, 8}, {0, 8, 16}},
    {4, -256, PIX_RGBA, {8, 8, 8}, {0, 8, 16}},   {256, 4, PIX_RGB32, {8, 8, 8}, {16, 8, 0}},
    {-256, -4, PIX_RGB32, {8, 8, 8}, {16, 8, 0}}, {3, 250, PIX_RGB24, {8, 8, 8}, {16, 8, 0}},
    {2, 250, 0x5651022, {5, 6, 5}, {11, 5, 0}},   {250, -2, PIX_RGB555, {5, 5, 5}, {10, 5, 0}},
};
constexpr int kWidth = 21, kHeight = 13;

struct Frame {
  Frame(const Layout& layout, uint32_t seed)
      : layout(layout), bytes(std::min(abs(layout.step), abs(layout.stride))), block(256 * 64, seed) {}

  uint8_t* at(int x, int y) { return block.data() + 256 * 32 + x * layout.step + y * layout.stride; }

  uint32_t pixel(int x, int y) {
    uint32_t pixel = 0;
    memcpy(&pixel, at(x, y), bytes);
    return pixel;
  }
  void set(int x, int y, uint32_t pixel) { memcpy(at(x, y), &pixel, bytes); }

  int component(uint32_t pixel, int c) const { return pixel >> layout.low[c] & ((1 << layout.bits[c]) - 1); }
  uint32_t convert(uint32_t color) const {
    uint32_t pixel = 0;
    for (int c = 0; c < 3; ++c) pixel |= (color >> (16 - 8 * c) & 255) >> (8 - layout.bits[c]) << layout.low[c];
    return pixel;
  }

  const Layout layout;
  const int bytes;
  TestBlock block;
};
constexpr uint32_t kColor = 0xC35A71;

// Draws with the kernel that `run` builds and calls, and with `draw` on single pixels; compares everything.
void compare(std::function<void(const Layout&, Frame&)> run, std::function<void(Frame&, int x, int y)> draw) {
  on_each_processor([&] {
    for (const Layout& layout : kLayouts) {
      Frame frame(layout, 1), expected(layout, 1);
      run(layout, frame);
      for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) draw(expected, x, y);
      }
      ASSERT_TRUE(frame.block.same_as(expected.block)) << "step " << layout.step << ", stride " << layout.stride;
    }
  });
}

TEST(CodeDrawChar, MixesColourByCoverage) {
  TestBlock coverage(kWidth * kHeight + 40 * kHeight, 3);
  for (int i = 0; i < 60; ++i) coverage.data()[i] = i % 3 ? 255 : i % 2;
  compare(
      [&](const Layout& layout, Frame& frame) {
        DrawCharKernel kernel;
        code_build_draw_char(kernel, layout);
        run_checked(kernel, frame.at(0, 0), coverage.data(), kWidth, kHeight, 50, kColor);
      },
      [&](Frame& frame, int x, int y) {
        const int part = coverage.data()[50 * y + x], bits = frame.layout.bits[1];
        if (part == 0) return;
        const int weight = (part + 1) >> (8 - bits);
        const uint32_t color = frame.convert(kColor), old = frame.pixel(x, y);
        uint32_t mixed = 0;
        for (int c = 0; c < 3; ++c) {
          mixed |= (frame.component(color, c) * weight + frame.component(old, c) * ((1 << bits) - weight)) >>
                   bits << frame.layout.low[c];
        }
        frame.set(x, y, mixed);
      });
}

TEST(CodeDrawPattern, DrawsSetBitsInEachOrientation) {
  const uint32_t pattern[] = {1, 0, 0xFFFFFFFF, 0x80000000, 0x12345678, 0xFFF00FFF, 0x00100000, 0x55555555, 2};
  for (int orientation = 0; orientation < 4; ++orientation) {
    for (int width : {32, 11}) {
      on_each_processor([&] {
        for (const Layout& layout : kLayouts) {
          Frame frame(layout, 1), expected(layout, 1);
          DrawPatternKernel kernel;
          code_build_draw_pattern(kernel, layout, orientation);
          run_checked(kernel, frame.at(0, 0), pattern, width, 9, kColor);
          for (int line = 0; line < 9; ++line) {
            for (int bit = 0; bit < width; ++bit) {
              if (!(pattern[line] >> bit & 1)) continue;
              const int along = orientation & 2 ? width - 1 - bit : bit;
              orientation & 1 ? expected.set(line, along, expected.convert(kColor))
                              : expected.set(along, line, expected.convert(kColor));
            }
          }
          ASSERT_TRUE(frame.block.same_as(expected.block)) << "orientation " << orientation;
        }
      });
    }
  }
}

// Whether a dotted area has a dot there: the first line starts as its address says.
bool is_dot(Frame& frame, int x, int y) {
  const bool turned = abs(frame.layout.step) > abs(frame.layout.stride);
  const int last_x = !turned && frame.layout.step < 0 ? kWidth - 1 : 0;
  const int last_y = turned && frame.layout.stride < 0 ? kHeight - 1 : 0;
  const int start = frame.bytes == 3 ? 0 : reinterpret_cast<uintptr_t>(frame.at(last_x, last_y)) / frame.bytes;
  return (start + abs(x - last_x) + abs(y - last_y)) % 2 == 0;
}

TEST(CodeFillRect, FillsDotsAndInverts) {
  for (FillMode mode : {FILL_SOLID, FILL_DOTS, FILL_INVERT}) {
    compare(
        [&](const Layout& layout, Frame& frame) {
          FillRectKernel kernel;
          code_build_fill_rect(kernel, layout, mode);
          run_checked(kernel, frame.at(0, 0), kWidth, kHeight, kColor);
        },
        [&](Frame& frame, int x, int y) {
          if (mode == FILL_DOTS && !is_dot(frame, x, y)) return;
          frame.set(x, y, mode == FILL_INVERT ? ~frame.pixel(x, y) : frame.convert(kColor));
        });
  }
}

TEST(CodeDrawBmp, CombinesBitmapAndFrame) {
  for (BitmapMode mode : {BITMAP_COPY, BITMAP_DOTS, BITMAP_AND, BITMAP_OR, BITMAP_XOR, BITMAP_KEY}) {
    std::unique_ptr<Frame> bitmap;
    compare(
        [&](const Layout& layout, Frame& frame) {
          // The bitmap runs as the frame does, with shorter lines.
          Layout own = layout;
          int& stride = abs(own.step) > abs(own.stride) ? own.step : own.stride;
          stride = stride > 0 ? 132 : -132;
          bitmap = std::make_unique<Frame>(own, 2);
          for (int x = 0; x < kWidth; x += 3) bitmap->set(x, 5, bitmap->convert(kColor));
          DrawBmpKernel kernel;
          code_build_draw_bmp(kernel, layout, mode);
          run_checked(kernel, frame.at(0, 0), bitmap->at(0, 0), kWidth, kHeight, stride, kColor);
        },
        [&](Frame& frame, int x, int y) {
          const uint32_t pixel = bitmap->pixel(x, y), old = frame.pixel(x, y);
          const uint32_t results[] = {pixel, pixel, old & pixel, old | pixel, old ^ pixel, pixel};
          if (mode == BITMAP_DOTS && !is_dot(frame, x, y)) return;
          if (mode == BITMAP_KEY && pixel == frame.convert(kColor)) return;
          frame.set(x, y, results[mode]);
        });
  }
}

}  // namespace
