#include "mobiletv/codegen/code_emit.h"
#include "mobiletv/kernels/code_db264.h"

using namespace arm;

namespace {

// All 16 lines across the edge at once: the samples p3, p2, p1, p0, q0, q1, q2, q3 of each line are in eight registers.
// The lines in the high halves lie apart from the others: further along the edge or in the second chroma plane.
class DeblockingNeon {
 public:
  DeblockingNeon(bool vertical, bool luma) : vertical_(vertical), luma_(luma) {
    argument(stride_, luma ? 5 : 8);
    if (!luma) {
      argument(second_, 9);
      add(second_, second_, pix_);
    } else if (vertical) {
      add(second_, pix_, stride_).lsl(3);
    } else {
      add(second_, pix_, 8);
    }
  }

  void do_deblock() {
    load_thresholds();
    load_lines();
    edge_mask();
    tst(strengths_, 4);
    CodeInst& strong = branch().when(NE);
    load_tc0();
    normal_filter();
    CodeInst& done = branch();
    land(strong);
    strong_filter();
    land(done);
    save_lines();
  }

 private:
  enum { P3, P2, P1, P0, Q0, Q1, Q2, Q3 };

  static code_quad part(code_quad q, int half) { return half ? q.high() : q.low(); }

  void load_thresholds() {
    code_var<0> value;
    vdup(I8, alpha_, arguments_[2]);
    vdup(I8, beta_, arguments_[3]);
    if (luma_) return;
    argument(value, 4);
    vdup(I8, alpha_.high(), value);
    argument(value, 5);
    vdup(I8, beta_.high(), value);
  }

  // Rows of the picture: the eight lines of each half, or what lies above and below the edge.
  template <typename Transfer>
  void transfer(int first, int last, Transfer transfer) {
    code_var<0> place[2], offset;
    if (vertical_) {
      sub(place[0], pix_, 4);
      sub(place[1], second_, 4);
    } else {
      mul(offset, stride_, Q0 - first);
      sub(place[0], pix_, offset);
      sub(place[1], second_, offset);
    }
    for (int half = 0; half < 2; ++half) {
      for (int i = vertical_ ? 0 : first; i <= (vertical_ ? 7 : last); ++i) {
        transfer(part(line_[i], half), place[half], 0);
        add(place[half], place[half], stride_);
      }
    }
  }

  void transpose() {
    if (vertical_) {
      code_transpose_8x8({line_[0], line_[1], line_[2], line_[3], line_[4], line_[5], line_[6], line_[7]});
    }
  }

  void load_lines() {
    transfer(luma_ ? P3 : P1, luma_ ? Q3 : Q1, vld64);
    transpose();
  }

  void save_lines() {
    transpose();
    transfer(luma_ ? P2 : P0, luma_ ? Q2 : Q0, vst64);
  }

  // mask &= |a - b| < limit
  void closer(code_quad mask, code_quad limit, int a, int b) {
    code_m128 difference;
    vabd(U8, difference, line_[a], line_[b]);
    vcgt(U8, difference, limit, difference);
    vand(mask, mask, difference);
  }

  void edge_mask() {
    vones(mask_);
    closer(mask_, alpha_, P0, Q0);
    closer(mask_, beta_, P1, P0);
    closer(mask_, beta_, Q1, Q0);
  }

  // The four bytes that a table has for the strengths, the first lowest.
  void look_up(code_reg d, code_reg row) {
    code_var<0> strength, value;
    for (int i = 0; i < 4; ++i) {
      lsr(strength, strengths_, 24 - 8 * i);
      if (i > 0) and_(strength, strength, 255);
      ldrb(value, row, strength);
      i > 0 ? orr(d, d, value).lsl(8 * i) : mov(d, value);
    }
  }

  // Each byte of the low half twice.
  void double_bytes(code_quad q) {
    vshll(U8, q, q, 0);
    vsli(I16, q, q, 8);
  }

  void load_tc0() {
    code_var<0> row, values;
    argument(row, luma_ ? 4 : 6);
    look_up(values, row);
    vdup(I32, tc0_, values);
    if (luma_) {
      double_bytes(tc0_);
    } else {
      code_m128 second;
      argument(row, 7);
      look_up(values, row);
      vdup(I32, second, values);
      vtrn(I32, tc0_, second);
    }
    double_bytes(tc0_);
    // Strength 0 has -1, the largest byte.
    code_m128 all, filtered;
    vones(all);
    vcgt(U8, filtered, all, tc0_);
    vand(mask_, mask_, filtered);
    vand(tc0_, tc0_, mask_);
  }

  // Where the mask is clear all limits are 0, so that nothing changes.
  void normal_filter() {
    code_m128 tc, mean, up, down;
    if (luma_) {
      code_m128 p1, q1;
      vmov(tc, tc0_);
      vrhadd(U8, mean, line_[P0], line_[Q0]);
      second_sample(p1, P2, P1, P0, mean, tc);
      second_sample(q1, Q2, Q1, Q0, mean, tc);
      change(up, down);
      vmov(line_[P1], p1);
      vmov(line_[Q1], q1);
    } else {
      vsub(I8, tc, tc0_, mask_);  // the mask is -1
      change(up, down);
    }
    vmin(U8, up, up, tc);
    vmin(U8, down, down, tc);
    vqadd(U8, line_[P0], line_[P0], up);
    vqsub(U8, line_[P0], line_[P0], down);
    vqsub(U8, line_[Q0], line_[Q0], up);
    vqadd(U8, line_[Q0], line_[Q0], down);
  }

  // d = the filtered x1, which stays where x2 is too far from x0; elsewhere tc grows by 1.
  void second_sample(code_quad d, int x2, int x1, int x0, code_quad mean, code_quad tc) {
    code_m128 smooth, limit, bound;
    vmov(smooth, mask_);
    closer(smooth, beta_, x2, x0);
    vsub(I8, tc, tc, smooth);
    vand(limit, tc0_, smooth);
    vhadd(U8, d, line_[x2], mean);
    vqsub(U8, bound, line_[x1], limit);
    vmax(U8, d, d, bound);
    vqadd(U8, bound, line_[x1], limit);
    vmin(U8, d, d, bound);
  }

  // up - down = (4 * (q0 - p0) + p1 - q1 + 4) >> 3; one of them is 0.
  void change(code_quad up, code_quad down) {
    code_m128 sum, outer, all;
    vones(all);
    for (int half = 0; half < 2; ++half) {
      vsubl(U8, sum, part(line_[Q0], half), part(line_[P0], half));
      vsubl(U8, outer, part(line_[P1], half), part(line_[Q1], half));
      vshl(I16, sum, sum, 2);
      vadd(I16, sum, sum, outer);
      vqrshrun(S16, part(up, half), sum, 3);
      veor(sum, sum, all);  // -sum - 1, which the shift rounds as the positive sum
      vqrshrun(S16, part(down, half), sum, 3);
    }
  }

  void strong_filter() {
    code_m128 narrow, two, p[3], q[3];
    code_var<0> value;
    if (luma_) {
      mov(value, 2);
      vdup(I8, two, value);
      vshr(U8, alpha_, alpha_, 2);
      vadd(I8, alpha_, alpha_, two);
      vmov(narrow, mask_);
      closer(narrow, alpha_, P0, Q0);
    }
    strong_side({p[0], p[1], p[2]}, narrow, {P0, P1, P2, P3}, {Q0, Q1});
    strong_side({q[0], q[1], q[2]}, narrow, {Q0, Q1, Q2, Q3}, {P0, P1});
    for (int i = 0; i < (luma_ ? 3 : 1); ++i) {
      vmov(line_[P0 - i], p[i]);
      vmov(line_[Q0 + i], q[i]);
    }
  }

  // d = the filtered samples x0, x1 and x2 of one side; y0 and y1 are on the other.
  void strong_side(const code_quad (&d)[3], code_quad narrow, const int (&x)[4], const int (&y)[2]) {
    code_m128 one, sum, total, weak, smooth;
    code_var<0> value;
    mov(value, 1);
    vdup(I8, one, value);
    for (int half = 0; half < 2; ++half) {
      const auto sample = [&](int i) { return part(line_[i], half); };
      vaddl(U8, total, sample(x[1]), sample(x[1]));
      vmlal(U8, total, sample(x[0]), one);
      vmlal(U8, total, sample(y[1]), one);
      vqrshrn(U16, part(weak, half), total, 2);
      if (!luma_) continue;
      vaddl(U8, sum, sample(x[0]), sample(x[1]));
      vmlal(U8, sum, sample(y[0]), one);
      vaddl(U8, total, sample(x[2]), sample(y[1]));
      vadd(I16, total, total, sum);
      vadd(I16, total, total, sum);
      vqrshrn(U16, part(d[0], half), total, 3);
      vmlal(U8, sum, sample(x[2]), one);
      vqrshrn(U16, part(d[1], half), sum, 2);
      vaddl(U8, total, sample(x[2]), sample(x[3]));
      vadd(I16, sum, sum, total);
      vadd(I16, sum, sum, total);
      vqrshrn(U16, part(d[2], half), sum, 3);
    }
    if (luma_) {
      vmov(smooth, narrow);
      closer(smooth, beta_, x[2], x[0]);
      code_mask_select(d[1], line_[x[1]], d[1], smooth);
      code_mask_select(d[2], line_[x[2]], d[2], smooth);
      code_mask_select(weak, weak, d[0], smooth);
    }
    code_mask_select(d[0], line_[x[0]], weak, mask_);
  }

  const bool vertical_, luma_;
  code_var<0> arguments_[4], stride_, second_;
  const code_reg pix_ = arguments_[0], strengths_ = arguments_[1];
  code_m128 line_[8], alpha_, beta_, mask_, tc0_;
};

}  // namespace

void CodeDB264Neon::do_deblock(CodeContext*, int across) { DeblockingNeon(across == 1, true).do_deblock(); }
void CodeChromaDB264Neon::do_deblock(CodeContext*, int across) { DeblockingNeon(across == 1, false).do_deblock(); }
