#include "mobiletv/kernels/code_db264.h"

#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/codegen/cpu_caps.h"

using namespace arm;

namespace {

// The filter for one plane, line by line.
class Deblocking {
 public:
  // Keeps the registers; `pix` moves along the edge and `beta` changes.
  Deblocking(int across, int along, bool luma, code_reg pix, code_reg alpha, code_reg beta)
      : across_(across), along_(along), luma_(luma), pix_(pix), alpha_(alpha), beta_(beta) {
    code_clip_table(clip_);
    lsl(range_, beta_, 1);
    sub(range_, range_, 1).s();
    mov(range_, 0).when(MI);
    sub(beta_, beta_, 1);
  }

  void edge(code_reg strengths, code_reg tc0_row) {
    code_var<0> strength, narrow_alpha, count;
    const int lines = luma_ ? 4 : 2;
    tst(strengths, 4);
    CodeInst& strong = branch().when(NE);
    CodeInst& next = label();
    lsr(strength, strengths, 24);
    test(strength);
    CodeInst& skip = branch().when(EQ);
    ldrsb(tc0_, tc0_row, strength);
    for (int i = 0; i < lines; ++i) normal_line(i * along_);
    land(skip);
    add(pix_, pix_, lines * along_);
    lsl(strengths, strengths, 8);
    test(strengths);
    branch(next).when(NE);
    CodeInst& done = branch();

    land(strong);
    lsr(narrow_alpha, alpha_, 2);
    add(narrow_alpha, narrow_alpha, 2);
    mov(count, 4 * lines);
    repeat(count, 1, NE, [&] {
      CodeInst& skip_line = load_line(0);
      strong_side(sides_[0], sides_[1], narrow_alpha);
      strong_side(sides_[1], sides_[0], narrow_alpha);
      land(skip_line);
      add(pix_, pix_, along_);
    });
    land(done);
  }

 private:
  // Samples x0, x1... lead away from the edge on one side.
  struct Side {
    int place(int i) const { return first + i * step; }

    code_reg x0, x1;
    int first, step;
  };

  // The condition CC holds after the comparison if |a - b| < beta.
  CodeInst& code_deblock_cmp1(code_reg a, code_reg b) {
    code_var<0> difference;
    sub(difference, a, b);
    add(difference, difference, beta_);
    return cmp(difference, range_);
  }

  // Loads the samples next to the edge. The branch is taken if the picture itself has an edge there.
  CodeInst& load_line(int line) {
    for (const Side& side : sides_) {
      ldrb(side.x0, pix_, line + side.place(0));
      ldrb(side.x1, pix_, line + side.place(1));
    }
    sub(distance_, p0_, q0_);
    code_abs(distance_);
    cmp(distance_, alpha_);
    code_deblock_cmp1(p1_, p0_).when(CC);
    code_deblock_cmp1(q1_, q0_).when(CC);
    return branch().when(CS);
  }

  void normal_line(int line) {
    code_var<0> limit, change, mean;
    CodeInst& skip = load_line(line);
    sub(change, q0_, p0_);
    add(change, p1_, change).lsl(2);
    sub(change, change, q1_);
    add(change, change, 4);
    asr(change, change, 3);
    if (luma_) {
      add(mean, p0_, q0_);
      add(mean, mean, 1);
      lsr(mean, mean, 1);
      mov(limit, tc0_);
      for (const Side& side : sides_) second_sample(side, line, mean, limit);
    } else {
      add(limit, tc0_, 1);
    }
    code_clip_abs(change, limit);
    add(p0_, p0_, change);
    sub(q0_, q0_, change);
    for (const Side& side : sides_) {
      code_clipu8(clip_, side.x0, side.x0, 0);
      strb(side.x0, pix_, line + side.place(0));
    }
    land(skip);
  }

  // Filters x1 where the side is smooth as far as x2, and lets the samples at the edge change by 1 more there.
  void second_sample(const Side& side, int line, code_reg mean, code_reg limit) {
    code_var<0> x2, change;
    ldrb(x2, pix_, line + side.place(2));
    code_deblock_cmp1(x2, side.x0);
    CodeInst& skip = branch().when(CS);
    add(change, x2, mean);
    rsb(change, side.x1, change).lsr(1);
    code_clip_abs(change, tc0_);
    add(change, side.x1, change);
    strb(change, pix_, line + side.place(1));
    add(limit, limit, 1);
    land(skip);
  }

  void strong_side(const Side& side, const Side& other, code_reg narrow_alpha) {
    code_var<0> x2, x3, sum, t;
    const auto save = [&](code_reg total, int shift, int i) {
      add(t, total, 1 << (shift - 1));
      lsr(t, t, shift);
      strb(t, pix_, side.place(i));
    };
    const auto weak = [&] {
      add(t, side.x0, side.x1).lsl(1);
      add(t, t, other.x1);
      save(t, 2, 0);
    };
    if (!luma_) return weak();
    ldrb(x2, pix_, side.place(2));
    cmp(distance_, narrow_alpha);
    code_deblock_cmp1(x2, side.x0).when(CC);
    CodeInst& rough = branch().when(CS);
    ldrb(x3, pix_, side.place(3));
    add(sum, side.x0, side.x1);
    add(sum, sum, other.x0);
    add(t, x2, sum).lsl(1);
    add(t, t, other.x1);
    save(t, 3, 0);
    add(sum, sum, x2);
    save(sum, 2, 1);
    add(t, x2, x3);
    add(t, sum, t).lsl(1);
    save(t, 3, 2);
    CodeInst& done = branch();
    land(rough);
    weak();
    land(done);
  }

  const int across_, along_;
  const bool luma_;
  const code_reg pix_, alpha_;
  const code_reg beta_;  // less 1; |x| < beta is x + beta - 1 < 2 * beta - 1 as numbers without sign
  code_var<0> range_, clip_, tc0_, p0_, p1_, q0_, q1_;
  code_var<0> distance_;  // |p0 - q0|
  const Side sides_[2] = {{p0_, p1_, -across_, -across_}, {q0_, q1_, 0, across_}};
};

}  // namespace

void CodeDB264C::do_deblock(CodeContext*, int across, int along) {
  code_var<0> pix, strengths, alpha, beta, tc0;
  argument(tc0, 4);
  Deblocking(across, along, true, pix, alpha, beta).edge(strengths, tc0);
}

void CodeChromaDB264C::do_deblock(CodeContext*, int across, int along, int plane_gap) {
  code_var<0> pix, strengths, alpha, beta, tc0, pix_v, strengths_v;
  add(pix_v, pix, plane_gap);
  mov(strengths_v, strengths);
  argument(tc0, 6);
  Deblocking(across, along, false, pix, alpha, beta).edge(strengths, tc0);
  argument(alpha, 4);
  argument(beta, 5);
  argument(tc0, 7);
  Deblocking(across, along, false, pix_v, alpha, beta).edge(strengths_v, tc0);
}

void code_build_luma_deblock(LumaDeblockKernel& kernel, int across, int along) {
  if (code_cpu_caps & CPU_NEON) {
    kernel.code_build(CodeDB264Neon::do_deblock, across);
  } else {
    kernel.code_build(CodeDB264C::do_deblock, across, along);
  }
}

void code_build_chroma_deblock(ChromaDeblockKernel& kernel, int across, int along, int plane_gap) {
  if (code_cpu_caps & CPU_NEON) {
    kernel.code_build(CodeChromaDB264Neon::do_deblock, across);
  } else {
    kernel.code_build(CodeChromaDB264C::do_deblock, across, along, plane_gap);
  }
}
