/*
 * Emits the ARM loops that walk over one plane of the result and have a BlitSample make each
 * sample from its place in a source of another size. BlitTarget turns mirroring, flipping and
 * transposition into a start offset, signed steps and two ratios, so that the loops can follow the
 * source's order. BlitLoop sets its source pointers for each line, then makes pixels in groups at
 * constant offsets, or one by one with a BlitPlace if the ratio repeats too seldom. The BlitSample
 * must be constructed first, as its constructor emits what comes before the loops.
 */
#include "mobiletv/kernels/code_blit_loop.h"

#include <stdlib.h>

#include <algorithm>
#include <numeric>
#include <utility>

#include "mobiletv/kernels/code_pixel.h"

using namespace arm;

namespace {

constexpr int kGroup = 8;     // samples that are made at once, if their places in the source repeat that often
constexpr int kReach = 2048;  // bytes from a pointer that loads and stores reach along with what lies around

// A place in the source that steps by a ratio: whole pixels in one register, the rest in units of 2^-32 in another. The
// rest of a step is rounded up, by so little that even 65535 steps do not reach a whole pixel too early.
class BlitPlace {
 public:
  explicit BlitPlace(const BlitRatio& ratio) : ratio_(ratio) {
    // With 2 source pixels for 3, the step is 2863311531. Three steps carry twice and leave a rest
    // of 1; without the added 1, the third would end just short of pixel 2.
    if (!is_whole()) mov(step_, (ratio.source % ratio.target << 32) / ratio.target + 1);
  }

  void start() {
    mov(pixel, 0);
    mov(rest_, 0);
  }

  void step() {
    // The carry out of the rest is what adc adds below, so nothing that changes the flags may be
    // emitted between the two.
    if (!is_whole()) add(rest_, rest_, step_).s();
    const int whole = ratio_.source / ratio_.target;
    is_whole() ? add(pixel, pixel, whole) : adc(pixel, pixel, whole);
  }

  code_var<0> pixel;

 private:
  bool is_whole() const { return ratio_.target == 1; }

  const BlitRatio& ratio_;
  code_var<0> rest_, step_;
};

class BlitLoop {
 public:
  BlitLoop(const BlitTarget& target, BlitSample& sample, const BlitPlane* from, int count)
      : target_(target), sample_(sample), from_(from), count_(count) {
    for (int i = 0; i < count; ++i) {
      pointer_of_[i] = i;
      for (int j = 0; j < i; ++j) {
        // The lowest close component lends its pointer. The bytes of packed RGB give 0, 0, 0;
        // packed YUV with luma every 2 bytes and chroma every 4 gives 0, 1, 1.
        if (are_close(from[i], from[j])) pointer_of_[i] = std::min(pointer_of_[i], pointer_of_[j]);
      }
    }
  }

  void run(code_reg dst, code_reg src) {
    code_var<0> start, lines;
    BlitPlace line(target_.lines);
    add(start, dst, target_.plane.offset);
    mov(lines, target_.height);
    if (is_far()) mov(far_step_, target_.plane.step);
    line.start();
    repeat(lines, 1, NE, [&] {
      for (int i = 0; i < count_; ++i) {
        if (pointer_of_[i] != i) continue;
        // Computed anew from the line number, because scaling may repeat source lines or skip
        // them.
        lsr(pointers_[i], line.pixel, from_[i].shift_y);
        mul(pointers_[i], pointers_[i], from_[i].stride);
        add(pointers_[i], pointers_[i], src);
        add(pointers_[i], pointers_[i], from_[i].offset);
      }
      mov(out_, start);
      make_line();
      add(start, start, target_.plane.stride);
      line.step();
    });
  }

 private:
  // Components whose samples lie side by side share a pointer.
  static bool are_close(const BlitPlane& a, const BlitPlane& b) {
    return a.step == b.step && a.stride == b.stride && a.shift_x == b.shift_x && a.shift_y == b.shift_y &&
           abs(a.offset - b.offset) < kReach;
  }

  // Eight samples that are 256 bytes apart still count as near. Beyond that, as with the long
  // strides of a transposed picture, out_ moves by a register after each sample and the offset
  // stays 0.
  bool is_far() const { return abs(target_.plane.step) * kGroup > kReach; }

  void make_line() {
    // Pixels that share samples are handled together.
    int together = 1;
    for (int i = 0; i < count_; ++i) together = std::max(together, 1 << from_[i].shift_x);
    const BlitRatio& columns = target_.columns;
    // After so many pixels, both the fraction and the position within shared samples are back at
    // zero. With 3 source pixels for 2 and chroma shared by 2, that is 2 * (2 / 1) = 4 pixels, or
    // 6 of the source.
    const int64_t period = columns.target * (together / std::gcd(columns.source, int64_t{together}));
    if (period > kGroup) {
      by_column();
      return;
    }
    // Whole periods only, so that each group can use the same offsets: a period of 3 gives groups
    // of 6.
    const int group = kGroup / period * period;
    if (target_.width >= group) {
      code_var<0> groups;
      mov(groups, target_.width / group);
      repeat(groups, 1, NE, [&] {
        make(group);
        adjust_src_ptr(columns.at(group));
      });
    }
    make(target_.width % group);
  }

  void adjust_src_ptr(int pixels) {
    for (int i = 0; i < count_; ++i) {
      if (pointer_of_[i] == i) add(pointers_[i], pointers_[i], (pixels >> from_[i].shift_x) * from_[i].step);
    }
  }

  // Samples whose places in the source are known.
  void make(int count) {
    // The first sample may not rely on registers from the one before: when the loop comes round,
    // they hold the end of the last group.
    BlitPlaces places = {{}, 0, true};
    for (int i = 0; i < count; ++i) {
      const int column = target_.columns.at(i);
      for (int k = 0; k < count_; ++k) {
        const int pointer = pointer_of_[k];
        places.at[k] = {pointers_[pointer],
                        from_[k].offset - from_[pointer].offset + (column >> from_[k].shift_x) * from_[k].step};
      }
      places.column = column;
      make_one(places, i);
      places.first = false;
    }
    if (!is_far()) add(out_, out_, count * target_.plane.step);
  }

  // One sample after the other, each at a place of its own.
  void by_column() {
    code_var<0> samples, pointers[3];
    BlitPlace column(target_.columns);
    mov(samples, target_.width);
    column.start();
    repeat(samples, 1, NE, [&] {
      // Stays true for each sample, since its place is known only at run time.
      BlitPlaces places = {{}, column.pixel, true};
      for (int i = 0; i < count_; ++i) {
        const int pointer = pointer_of_[i];
        if (pointer == i) {
          lsr(pointers[i], column.pixel, from_[i].shift_x);
          mul(pointers[i], pointers[i], from_[i].step);
          add(pointers[i], pointers[i], pointers_[i]);
        }
        places.at[i] = {pointers[pointer], from_[i].offset - from_[pointer].offset};
      }
      make_one(places, 0);
      if (!is_far()) add(out_, out_, target_.plane.step);
      column.step();
    });
  }

  void make_one(const BlitPlaces& places, int i) {
    code_var<0> made;
    sample_.make(made, places);
    code_store_pixel(made, out_, is_far() ? 0 : i * target_.plane.step, target_.bytes);
    if (is_far()) add(out_, out_, far_step_);
  }

  const BlitTarget& target_;
  BlitSample& sample_;
  const BlitPlane* const from_;
  const int count_;
  int pointer_of_[3];  // the component whose pointer is used
  code_var<0> pointers_[3], out_, far_step_;
};

}  // namespace

BlitRatio::BlitRatio(int64_t source, int64_t target) : source(source), target(target) {
  const int64_t divisor = std::gcd(source, target);
  this->source /= divisor;
  this->target /= divisor;
}

BlitTarget::BlitTarget(const BlitConfig& config, const BlitPlane& samples, int bytes)
    : plane(samples),
      bytes(bytes),
      width(blit_samples(config.dst_width, plane.shift_x)),
      height(blit_samples(config.dst_height, plane.shift_y)),
      columns(int64_t{config.src_width} << plane.shift_x, config.dst_width),
      lines(int64_t{config.src_height} << plane.shift_y, config.dst_height) {
  // Mirroring and flipping need the sizes and steps as the result has them, so they come before
  // the swap.
  if (config.transform & BLIT_MIRROR) {
    plane.offset += (width - 1) * plane.step;
    plane.step = -plane.step;
  }
  if (config.transform & BLIT_FLIP) {
    plane.offset += (height - 1) * plane.stride;
    plane.stride = -plane.stride;
  }
  if (config.transform & BLIT_TRANSPOSE) {
    std::swap(plane.step, plane.stride);
    std::swap(width, height);
    columns = BlitRatio(int64_t{config.src_width} << plane.shift_y, config.dst_height);
    lines = BlitRatio(int64_t{config.src_height} << plane.shift_x, config.dst_width);
  }
}

void blit_general(const BlitTarget& target, BlitSample& sample, const BlitPlane* from, int count, code_reg dst,
                  code_reg src) {
  BlitLoop(target, sample, from, count).run(dst, src);
}
