#pragma once

#include "mobiletv/codegen/code_arm.h"
#include "mobiletv/kernels/code_blit_colors.h"
#include "mobiletv/kernels/code_blit_picture.h"

// What one sample is made of.
struct BlitPlaces {
  struct Place {
    code_reg base;
    int offset;
  };
  Place at[3];  // of the source's components, or of the whole pixel
  // Which pixel of the source it is: a register that counts from the start of the line, or a constant that counts from
  // a pixel where all components have a new sample.
  code_source column;
  bool first;  // of those that are made together: what was loaded for the last one says nothing
};

// What a blitter does to make a sample. The constructor emits what comes before the loops.
class BlitSample {
 public:
  virtual ~BlitSample() = default;
  virtual void make(code_reg d, const BlitPlaces& places) = 0;
};

// The sample as it is.
class BlitMove : public BlitSample {
 public:
  explicit BlitMove(int bytes) : bytes_(bytes) {}
  void make(code_reg d, const BlitPlaces& places) override;

 private:
  const int bytes_;
};

// Four bytes with the samples in reverse order (ARMv6).
class BlitReverse : public BlitSample {
 public:
  explicit BlitReverse(int bytes) : bytes_(bytes) {}
  void make(code_reg d, const BlitPlaces& places) override;

 private:
  const int bytes_;  // of a sample, 1 or 2
};

// Grey or a palette's colour, through an IndexTable. `component` is the first byte of its entries that counts.
class BlitIndex : public BlitSample {
 public:
  BlitIndex(CodeData table, int component, int bits);
  void make(code_reg d, const BlitPlaces& places) override;

 private:
  const int component_, bits_;
  code_var<0> table_;
};

// RGB to RGB.
class BlitRgb : public BlitSample {
 public:
  BlitRgb(const BlitPicture& to, const BlitPicture& from);
  void make(code_reg d, const BlitPlaces& places) override;

  const bool by_components;  // the places are those of components, else those of pixels

 private:
  const BlitPicture &to_, &from_;
};

// A component of YUV from RGB.
class BlitRgbToYuv : public BlitSample {
 public:
  BlitRgbToYuv(const BlitPicture& from, int component);
  void make(code_reg d, const BlitPlaces& places) override;

  const bool by_components;

 private:
  const BlitPicture& from_;
  code_var<0> factors_[3], bias_;
};

class BlitYuvToRgb : public BlitSample {
 public:
  BlitYuvToRgb(const RgbInfo& to, bool full_range);
  void make(code_reg d, const BlitPlaces& places) override;

 private:
  void load_chroma(const BlitPlaces& places);

  const RgbInfo& to_;
  int bits_;        // that `clip` gives each component
  int offset_ = 0;  // of the chroma sample that `chroma_` was made of
  code_var<0> table_, chroma_[3];
};
