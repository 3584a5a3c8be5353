#include "mobiletv/kernels/code_chroma_mc264.h"

#include <array>

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"

using namespace arm;

namespace {

// What is added before the division by 64, by the lower six bits of the position.
constexpr std::array<uint8_t, 64> rv40_rnd_add = [] {
  constexpr uint8_t kQuarters[4][4] = {{0, 16, 32, 16}, {32, 28, 32, 28}, {0, 32, 16, 32}, {32, 28, 32, 28}};
  std::array<uint8_t, 64> table = {};
  for (int i = 0; i < 64; ++i) table[i] = kQuarters[i / 16][i % 8 / 2];
  return table;
}();

void get_chroma_mc_bias(code_reg bias, code_reg position, int rnd_mode) {
  if (rnd_mode != CHROMA_ROUND_RV40) {
    mov(bias, rnd_mode == CHROMA_ROUND ? 32 : 28);
    return;
  }
  code_var<0> table;
  address(table, rv40_rnd_add.data());
  and_(bias, position, 63);
  ldrb(bias, table, bias);
}

// Splits the position into eighths of a sample and leaves the number of rows in it.
void split_position(code_reg right, code_reg down, code_reg position) {
  and_(right, position, 7);
  lsr(down, position, 3);
  and_(down, down, 7);
  lsr(position, position, 6);
}

}  // namespace

// Two samples in a word. With weights four times as large, the upper byte of each 16-bit sum is the result.
void CodeChromaMC264C::do_mcomp(CodeContext*, int width, int avg, int rnd_mode, int plane_gap, int stride) {
  code_var<0> dst, src, position, ones;
  code_var<0> bias, right, down, w[4], mask, sample[5], pair[3], even, odd, old;
  code_distinct_pointers();
  get_chroma_mc_bias(bias, position, rnd_mode);
  split_position(right, down, position);
  mul(w[3], right, down);
  rsb(w[2], w[3], down).lsl(3);
  rsb(w[1], w[3], right).lsl(3);
  rsb(w[0], w[1], 64);
  sub(w[0], w[0], down).lsl(3);
  for (const code_var<0>& weight : w) lsl(weight, weight, 2);
  orr(bias, bias, bias).lsl(16);
  lsl(bias, bias, 2);
  mov(mask, 0xFF00FF00);
  mov(ones, 0x01010101);
  repeat(position, 1, NE, [&] {
    for (int plane : {0, plane_gap}) {
      for (int x = 0; x < width; x += 4) {
        for (int row = 0; row < 2; ++row) {
          const int columns = width == 2 ? 3 : 5;
          for (int i = 0; i < columns; ++i) ldrb(sample[i], src, plane + row * stride + x + i);
          for (int i = 0; i < 3; ++i) {
            width == 2 ? mov(pair[i], sample[i]) : add(pair[i], sample[i], sample[i + 2]).lsl(16);
          }
          mla(even, pair[0], w[2 * row], row ? even : bias);
          mla(odd, pair[1], w[2 * row], row ? odd : bias);
          mla(even, pair[1], w[2 * row + 1], even);
          mla(odd, pair[2], w[2 * row + 1], odd);
        }
        and_(even, even, mask);
        and_(odd, odd, mask);
        add(even, odd, even).lsr(8);
        if (avg) {
          width == 2 ? ldrh(old, dst, plane + x) : ldr(old, dst, plane + x);
          code_avg32(even, old, ones, true);
        }
        width == 2 ? strh(even, dst, plane + x) : str(even, dst, plane + x);
      }
    }
    add(dst, dst, stride);
    add(src, src, stride);
  });
}

namespace {

// A row of both planes in a quad register, in 16-bit elements: even and odd columns apart.
class ChromaNeon {
 public:
  ChromaNeon(int width, int avg) : width_(width), avg_(avg) {}

  void do_mcomp(int rnd_mode) {
    code_var<0> value, right, down;
    argument(dst_[1], 4);
    add(src_[1], src_[0], dst_[1]);
    add(dst_[1], dst_[1], dst_[0]);
    for (int plane = 0; plane < 2; ++plane) add(next_src_[plane], src_[plane], 1);
    get_chroma_mc_bias(value, position_, rnd_mode);
    vdup(I16, bias_, value);
    mov(value, 0xFF);
    vdup(I16, low_bytes_, value);
    split_position(right, down, position_);
    set_weights(across_, right);
    set_weights(along_, down);
    Line a, b;
    load_line(a);
    repeat(position_, 2, NE, [&] {
      load_line(b);
      save_line(a, b);
      load_line(a);
      save_line(b, a);
    });
  }

 private:
  struct Line {
    code_m128 even, odd;  // between columns, in eighths
  };

  void set_weights(const code_m128 (&weights)[2], code_reg eighths) {
    vdup(I16, weights[1], eighths);
    rsb(eighths, eighths, 8);
    vdup(I16, weights[0], eighths);
  }

  void mc_calc(code_quad d, code_quad a, code_quad b, const code_m128 (&weights)[2]) {
    vmul(I16, d, a, weights[0]);
    vmla(I16, d, b, weights[1]);
  }

  // The part of a quad register for a plane's row: its half, or the first bytes of its quarter.
  code_quad row(const code_m128& q, int plane, int width) const {
    if (width == 8) return plane ? q.high() : q.low();
    return width == 4 ? q.lane32(plane) : q.lane16(2 * plane);
  }

  void load_line(const Line& line) {
    code_m128 samples, next, odd;
    const int width = width_ == 8 ? 8 : 4;
    const auto load = width == 8 ? vld64 : vld32;
    for (int plane = 0; plane < 2; ++plane) {
      load(row(samples, plane, width), src_[plane], 0);
      load(row(next, plane, width), next_src_[plane], 0);
      add(src_[plane], src_[plane], stride_);
      add(next_src_[plane], next_src_[plane], stride_);
    }
    vshr(U16, odd, samples, 8);
    vand(samples, samples, low_bytes_);
    vshr(U16, next, next, 8);
    mc_calc(line.even, samples, odd, across_);
    mc_calc(line.odd, odd, next, across_);
  }

  void save_line(const Line& line, const Line& next) {
    code_m128 even, odd, old;
    mc_calc(even, line.even, next.even, along_);
    mc_calc(odd, line.odd, next.odd, along_);
    for (code_quad sum : {code_quad(even), code_quad(odd)}) {
      vadd(I16, sum, sum, bias_);
      vshr(U16, sum, sum, 6);
    }
    vsli(I16, even, odd, 8);
    const auto load = width_ == 8 ? vld64 : width_ == 4 ? vld32 : vld16;
    const auto store = width_ == 8 ? vst64 : width_ == 4 ? vst32 : vst16;
    if (avg_) {
      for (int plane = 0; plane < 2; ++plane) load(row(old, plane, width_), dst_[plane], 0);
      vrhadd(U8, even, even, old);
    }
    for (int plane = 0; plane < 2; ++plane) {
      store(row(even, plane, width_), dst_[plane], 0);
      add(dst_[plane], dst_[plane], stride_);
    }
  }

  const int width_, avg_;
  // The kernel's arguments, then the places in the second plane.
  code_var<0> arguments_[4], second_[2], next_src_[2];
  const code_reg dst_[2] = {arguments_[0], second_[0]}, src_[2] = {arguments_[1], second_[1]};
  const code_reg position_ = arguments_[2], stride_ = arguments_[3];
  code_m128 across_[2], along_[2];  // the weights of neighbours: 8 less the eighths, and the eighths
  code_m128 bias_, low_bytes_;
};

}  // namespace

void CodeChromaMC264Neon::do_mcomp(CodeContext*, int width, int avg, int rnd_mode) {
  code_distinct_pointers();
  ChromaNeon(width, avg).do_mcomp(rnd_mode);
}

void code_build_chroma_mc(ChromaKernel& kernel, int width, bool average, ChromaRounding rounding, int stride) {
  if (code_cpu_caps & CPU_NEON) {
    kernel.code_build(CodeChromaMC264Neon::do_mcomp, width, average, rounding);
  } else {
    kernel.code_build(CodeChromaMC264C::do_mcomp, width, average, rounding, stride / 2, stride);
  }
}
