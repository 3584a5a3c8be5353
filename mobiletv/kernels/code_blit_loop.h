#pragma once

#include "mobiletv/kernels/code_blit.h"
#include "mobiletv/kernels/code_blit_samples.h"

// Places in the source: n * source / target, rounded down, for n below 65536.
struct BlitRatio {
  BlitRatio(int64_t source, int64_t target);

  bool is(int whole) const { return source == whole && target == 1; }
  int at(int n) const { return n * source / target; }

  int64_t source, target;  // in lowest terms
};

// The samples of one plane of the result, in the order of the source's lines and columns.
struct BlitTarget {
  BlitTarget(const BlitConfig& config, const BlitPlane& plane, int bytes);

  BlitPlane plane;
  int bytes;  // of a sample
  int width, height;
  BlitRatio columns, lines;  // the source pixel of each
};

// Makes each sample from the `count` components `from` of the source. The pictures begin at dst and src.
void blit_general(const BlitTarget& target, BlitSample& sample, const BlitPlane* from, int count, code_reg dst,
                  code_reg src);
