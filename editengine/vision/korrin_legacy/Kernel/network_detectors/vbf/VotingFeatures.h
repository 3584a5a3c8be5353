#pragma once

#include "network_detectors/vbf/Feature.h"

// Features in which patterns vote: each counts the pixels that differ from it. It adds its weight when these are not
// more than its threshold, and subtracts it otherwise.

// Patterns of 8 pixels anywhere in the patch: 8 rows of a column (1x8), or 4 rows of a column and the next (2x4). Each
// is three numbers of 16 bits, of which the first two are two bytes each, the lower one first:
//   column, row;  pattern, threshold;  weight
class vbf_LooseFeature : public vbf_SumFeature {
 public:
  void fields(ebs_Fields& fieldsA) override;

 protected:
  uint32 sum(const uint32* patchA) const override;
  // The pixels from a column and a row below 32 on.
  virtual uint32 pixels(const uint32* columnA, uint32 rowA) const = 0;
  virtual int32 columns() const = 0;

 private:
  void checkIntegrity() const;

  ebs_ShortArr dataE;
};

class vbf_Loose1x8Feature : public vbf_LooseFeature {
  ebs_CLASS(vbf_Loose1x8Feature);

 protected:
  uint32 pixels(const uint32* columnA, uint32 rowA) const override { return columnA[0] >> rowA & 0xFF; }
  int32 columns() const override { return 1; }
};

class vbf_Loose2x4Feature : public vbf_LooseFeature {
  ebs_CLASS(vbf_Loose2x4Feature);

 protected:
  uint32 pixels(const uint32* columnA, uint32 rowA) const override {
    return (columnA[0] >> rowA & 0xF) | (columnA[1] >> rowA & 0xF) << 4;
  }
  int32 columns() const override { return 2; }
};

// Patterns of the whole patch, 32 rows high.
class vbf_CoverFeature : public vbf_SumFeature {
  ebs_CLASS(vbf_CoverFeature);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  uint32 sum(const uint32* patchA) const override;

 private:
  void checkIntegrity() const;

  ebs_IntArr ptnArrE;
  ebs_ShortArr tfcArrE;  // threshold and weight of each pattern
};

// The same with a mask for each pattern, and weights that are no integers.
class vbf_FullFeature : public vbf_PatchFeature {
  ebs_CLASS(vbf_FullFeature);

  void fields(ebs_Fields& fieldsA) override;
  using vbf_Feature::activity;
  float activity(const uint32* patchA) const override;

 private:
  void checkIntegrity() const;

  ebs_IntArr mpArrE;  // mask and pattern of each column
  ebs_ShortArr thrArrE;
  ebs_FloatArr ffcArrE;  // the weights
};
