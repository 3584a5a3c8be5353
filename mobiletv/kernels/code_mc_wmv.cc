#include "mobiletv/kernels/code_mc_wmv.h"

#include "mobiletv/base/av_flags.h"
#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/kernels/code_mcomp.h"

using namespace arm;

namespace {

constexpr int kSize = 16;

class WmvMotion {
 public:
  explicit WmvMotion(int stride) : stride_(stride) { code_clip_table(clip_); }

  void do_mcomp(int mode) {
    const bool quarter = mode & 1;     // the average of a filtered sample and the one next to it
    const int nearest = mode % 4 / 2;  // the column of the latter
    const auto between_rows = [&](bool average) {
      wmv2_qpel(stride_, 1, average, [&](code_reg d, int i) { ldrb(d, src_, i * stride_ + nearest); });
    };
    if (mode == 0) {
      pixels_op(MC_ROUND, 0);
    } else if (mode < 4) {
      wmv2_qpel(1, stride_, false, [&](code_reg d, int i) { ldrb(d, src_, i); });
      if (quarter) pixels_op(MC_ROUND | MC_AVG, nearest);
    } else if (mode == 4) {
      between_rows(false);
    } else {
      wmv2_qpel(stride_, 1, false, [&](code_reg d, int i) {
        code_var<0> p[4];
        for (int k = 0; k < 4; ++k) ldrb(p[k], src_, i * stride_ + k - 1);
        filter(d, p);
      });
      if (quarter) between_rows(true);
    }
  }

 private:
  // The sample in the middle of four.
  void filter(code_reg d, const code_var<0>* p) {
    code_var<0> sum;
    add(sum, p[1], p[2]);
    mul(sum, sum, 9);
    sub(sum, sum, p[0]);
    sub(sum, sum, p[3]);
    add(sum, sum, 8);
    code_clipu8(clip_, d, sum, -4);
  }

  // Filters 16 lines of 16 results each: `tap_step` is the distance of results within a line, `line_step` that of
  // lines. `sample(d, i)` gives what lies i tap steps from the start of the line.
  template <typename Sample>
  void wmv2_qpel(int tap_step, int line_step, bool average, Sample sample) {
    code_var<0> lines, p[kSize + 3], result, old;
    mov(lines, kSize);
    repeat(lines, 1, NE, [&] {
      for (int i = 0; i < 3; ++i) sample(p[i], i - 1);
      for (int i = 0; i < kSize; ++i) {
        sample(p[i + 3], i + 2);
        filter(result, p + i);
        if (average) {
          ldrb(old, dst_, i * tap_step);
          add(result, result, old);
          add(result, result, 1);
          lsr(result, result, 1);
        }
        strb(result, dst_, i * tap_step);
      }
      add(dst_, dst_, line_step);
      add(src_, src_, line_step);
    });
    sub(dst_, dst_, kSize * line_step);
    sub(src_, src_, kSize * line_step);
  }

  // Copies the reference block that begins `column` further right, or averages it with what is there. Comes last.
  void pixels_op(unsigned flags, int column) {
    code_var<0> stride, h;
    add(src_, src_, column);
    mov(stride, stride_);
    mov(h, kSize);
    CodeMcomp::do_mcomp({flags, kSize, 0}, dst_, src_, stride, h);
  }

  const int stride_;
  code_var<0> dst_, src_, clip_;
};

}  // namespace

void CodeMCWmv::do_mcomp(CodeContext*, int mode, int stride) {
  if (av_flags & AV_FLAG_NO_MOTION) return;
  code_distinct_pointers();
  WmvMotion(stride).do_mcomp(mode);
}

void code_build_mc_wmv(McWmvKernel& kernel, int mode, int stride) {
  kernel.code_build(CodeMCWmv::do_mcomp, mode, stride);
}
