#include "mobiletv/kernels/code_draw.h"

#include <stdlib.h>

#include <algorithm>
#include <utility>

#include "mobiletv/kernels/code_pixel.h"

using namespace arm;

namespace {

struct DrawFrame {
  DrawFrame(int step, int stride, PixelFormat2 format)
      : step(step), stride(stride), bytes(std::min(abs(step), abs(stride))), format(format) {
    pix_fmt_to_rgb(format, &rgb);
  }

  // A screen colour becomes a pixel of the frame.
  void convert(code_reg color) const {
    if (format == PIX_RGB32) return;
    RgbInfo screen;
    pix_fmt_to_rgb(PIX_RGB32, &screen);
    code_rgb_convert(color, color, rgb, screen);
  }

  void load(code_reg d, code_reg base, int offset = 0) const {
    bytes == 4 ? void(ldr(d, base, offset)) : code_load_pixel(d, base, offset, bytes);
  }
  void store(code_reg s, code_reg base, int offset = 0) const {
    bytes == 4 ? void(str(s, base, offset)) : code_store_pixel(s, base, offset, bytes);
  }

  int step, stride;
  int bytes;  // of a pixel
  PixelFormat2 format;
  RgbInfo rgb;
};

constexpr int kGroup = 8;  // pixels that are drawn at once

// A rectangle of the frame, alone or with a bitmap of the same size, whose pixels can be changed in any order: in that
// of memory, whichever way the frame runs.
class DrawArea {
 public:
  DrawArea(const DrawFrame& frame, code_reg width, code_reg height, code_reg dst)
      : DrawArea(frame, width, height, 1, dst, dst, 0) {}
  DrawArea(const DrawFrame& frame, code_reg width, code_reg height, code_reg dst, code_reg src, code_reg src_stride)
      : DrawArea(frame, width, height, 2, dst, src, code_source(src_stride)) {}

  // Emits body(at, apart, n) for all pixels, n at once that lie `apart` bytes apart. `at` points to the first one in
  // the frame and in the bitmap.
  template <typename Body>
  void each_pixel(Body body) {
    each_line([&](const code_reg* at, code_reg count) { each_of(at, count, frame_.bytes, body); });
  }

  // For every other pixel, as on a chessboard. The address says where that begins, if it can.
  template <typename Body>
  void each_dot(Body body) {
    code_var<0> skipped, bytes;
    mov(skipped, 0);
    if (frame_.bytes != 3) {
      lsr(skipped, starts_[0], frame_.bytes / 2);
      and_(skipped, skipped, 1);
    }
    each_line([&](const code_reg* at, code_reg count) {
      mul(bytes, skipped, frame_.bytes);
      for (int i = 0; i < areas_; ++i) add(at[i], at[i], bytes);
      eor(skipped, skipped, 1);
      add(count, count, skipped);
      lsr(count, count, 1);
      each_of(at, count, 2 * frame_.bytes, body);
    });
  }

 private:
  DrawArea(const DrawFrame& frame, code_reg width, code_reg height, int areas, code_reg dst, code_reg src,
           code_source src_stride)
      : frame_(frame), width_(width), height_(height), areas_(areas), starts_{dst, src}, src_stride_(src_stride) {
    if (abs(frame_.step) > abs(frame_.stride)) {
      std::swap(frame_.step, frame_.stride);
      std::swap(width_, height_);
    }
    if (frame_.step < 0) {
      code_var<0> length;
      sub(length, width_, 1);
      mul(length, length, frame_.step);
      for (int i = 0; i < areas_; ++i) add(starts_[i], starts_[i], length);
    }
  }

  template <typename Body>
  void each_line(Body body) {
    code_var<0> count, dst, src;
    const code_reg at[] = {dst, src};
    repeat(height_, 1, NE, [&] {
      mov(count, width_);
      for (int i = 0; i < areas_; ++i) mov(at[i], starts_[i]);
      body(at, count);
      add(starts_[0], starts_[0], frame_.stride);
      if (areas_ == 2) add(starts_[1], starts_[1], src_stride_);
    });
  }

  // Several at once while there are enough, then one by one.
  template <typename Body>
  void each_of(const code_reg* at, code_reg count, int apart, Body body) {
    const auto make = [&](int n) {
      body(at, apart, n);
      for (int i = 0; i < areas_; ++i) add(at[i], at[i], n * apart);
    };
    sub(count, count, kGroup).s();
    CodeInst& few = branch().when(LT);
    repeat(count, kGroup, GE, [&] { make(kGroup); });
    land(few);
    add(count, count, kGroup).s();
    CodeInst& none = branch().when(EQ);
    repeat(count, 1, NE, [&] { make(1); });
    land(none);
  }

  DrawFrame frame_;
  code_reg width_, height_;
  const int areas_;
  const code_reg starts_[2];
  const code_source src_stride_;
};

// d = (color * part + pixel * (whole - part)) / whole, for the components in the mask, none of which touch.
void mix(code_reg d, code_reg pixel, code_reg color, code_reg part, code_reg rest, code_source mask, int bits) {
  and_(d, pixel, mask);
  mul(d, d, rest);
  mla(d, color, part, d);
  lsr(d, d, bits);
  and_(d, d, mask);
}

}  // namespace

void CodeDrawChar::do_draw(CodeContext*, int step, int stride, PixelFormat2 format) {
  const DrawFrame frame(step, stride, format);
  const uint32_t green = frame.rgb.mask[1];
  const int bits = frame.rgb.width[1];
  code_var<0> dst, coverage, width, height, coverage_stride, color, color_green, color_others, others;
  mov(others, frame.rgb.mask[0] | frame.rgb.mask[2]);
  argument(coverage_stride, 4);
  argument(color, 5);
  frame.convert(color);
  and_(color_green, color, green);
  and_(color_others, color, others);
  repeat(height, 1, NE, [&] {
    code_var<0> count, to, from, part, rest, pixel, mixed;
    mov(count, width);
    mov(to, dst);
    mov(from, coverage);
    CodeInst& next = label();
    const auto go_on = [&] {
      add(to, to, frame.step);
      sub(count, count, 1).s();
      branch(next).when(NE);
    };
    ldrb(part, from);
    add(from, from, 1);
    add(part, part, 1);
    tst(part, 0xFE);
    CodeInst& all_or_nothing = branch().when(EQ);
    lsr(part, part, 8 - bits);
    rsb(rest, part, 1 << bits);
    frame.load(pixel, to);
    mix(mixed, pixel, color_green, part, rest, green, bits);
    mix(pixel, pixel, color_others, part, rest, others, bits);
    orr(pixel, pixel, mixed);
    frame.store(pixel, to);
    go_on();
    CodeInst& end = branch();
    land(all_or_nothing);
    tst(part, 256);
    CodeInst& nothing = branch().when(EQ);
    frame.store(color, to);
    land(nothing);
    go_on();
    land(end);
    add(dst, dst, frame.stride);
    add(coverage, coverage, coverage_stride);
  });
}

void CodeDrawPattern::do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int orientation) {
  const DrawFrame frame(step, stride, format);
  int across = step, along = stride;
  if (orientation & 1) std::swap(across, along);
  code_var<0> dst, pattern, width, count, color;
  argument(color, 4);
  frame.convert(color);
  if (orientation & 2) {
    code_var<0> length;
    sub(length, width, 1);
    mul(length, length, across);
    add(dst, dst, length);
    across = -across;
  }
  code_var<0> mask, bits, to;
  mov(mask, 1);
  lsl(mask, mask, width);
  sub(mask, mask, 1);
  repeat(count, 1, NE, [&] {
    ldr(bits, pattern);
    add(pattern, pattern, 4);
    mov(to, dst);
    and_(bits, bits, mask);
    test(bits);
    CodeInst& empty = branch().when(EQ);
    CodeInst& next = label();
    tst(bits, 1);
    CodeInst& clear = branch().when(EQ);
    frame.store(color, to);
    land(clear);
    add(to, to, across);
    lsr(bits, bits, 1).s();
    branch(next).when(NE);
    land(empty);
    add(dst, dst, along);
  });
}

void CodeFillRect::do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int mode) {
  const DrawFrame frame(step, stride, format);
  code_var<0> dst, width, height, color, pixel;
  const auto fill = [&](const code_reg* at, int apart, int n) {
    for (int i = 0; i < n; ++i) {
      if (mode == FILL_INVERT) {
        frame.load(pixel, at[0], i * apart);
        mvn(pixel, pixel);
      }
      frame.store(mode == FILL_INVERT ? pixel : color, at[0], i * apart);
    }
  };
  if (mode != FILL_INVERT) frame.convert(color);
  DrawArea area(frame, width, height, dst);
  mode == FILL_DOTS ? area.each_dot(fill) : area.each_pixel(fill);
}

void CodeDrawBmp::do_draw(CodeContext*, int step, int stride, PixelFormat2 format, int mode) {
  const DrawFrame frame(step, stride, format);
  code_var<0> dst, src, width, height, src_stride, key, pixels[kGroup], old;
  code_distinct_pointers();
  argument(src_stride, 4);
  if (mode == BITMAP_KEY) {
    argument(key, 5);
    frame.convert(key);
  }
  const auto draw = [&](const code_reg* at, int apart, int n) {
    for (int i = 0; i < n; ++i) frame.load(pixels[i], at[1], i * apart);
    for (int i = 0; i < n; ++i) {
      if (mode == BITMAP_KEY) {
        cmp(pixels[i], key);
        CodeInst& transparent = branch().when(EQ);
        frame.store(pixels[i], at[0], i * apart);
        land(transparent);
        continue;
      }
      if (mode >= BITMAP_AND) {
        frame.load(old, at[0], i * apart);
        (mode == BITMAP_AND ? and_ : mode == BITMAP_OR ? orr : eor)(pixels[i], pixels[i], old);
      }
      frame.store(pixels[i], at[0], i * apart);
    }
  };
  DrawArea area(frame, width, height, dst, src, src_stride);
  mode == BITMAP_DOTS ? area.each_dot(draw) : area.each_pixel(draw);
}

void code_build_draw_char(DrawCharKernel& kernel, const FrameLayout& frame) {
  kernel.code_build(CodeDrawChar::do_draw, frame.step, frame.stride, frame.format);
}
void code_build_draw_pattern(DrawPatternKernel& kernel, const FrameLayout& frame, int orientation) {
  kernel.code_build(CodeDrawPattern::do_draw, frame.step, frame.stride, frame.format, orientation);
}
void code_build_fill_rect(FillRectKernel& kernel, const FrameLayout& frame, FillMode mode) {
  kernel.code_build(CodeFillRect::do_draw, frame.step, frame.stride, frame.format, mode);
}
void code_build_draw_bmp(DrawBmpKernel& kernel, const FrameLayout& frame, BitmapMode mode) {
  kernel.code_build(CodeDrawBmp::do_draw, frame.step, frame.stride, frame.format, mode);
}
