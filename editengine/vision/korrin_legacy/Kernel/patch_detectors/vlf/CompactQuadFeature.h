#pragma once

#include "patch_detectors/vlf/ThresholdTable.h"

// Compares the bright and dark cells of a 4 x 4 pattern, divided by the standard deviation of the pixels below it.
struct vlf_CompactQuadData : vlf_CellGrid, vlf_ThresholdTable {
  static constexpr char kName[] = "vlf_CompactQuadData";

  int32 width() const { return 4 * wE; }
  int32 height() const { return 4 * hE; }
  void move(vlf_Move moveA);
  void check() const {}
  float activity(const vlf_Patch& patchA, float minVarianceA) const;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

  // The sign of the cell in row r and column c is bit 4 * r + c: set for +1, clear for -1.
  uint16 sigE = 0;

 private:
  void initCorners();

  // How often each corner of the cells counts, row by row.
  int8 cornersE[25] = {};
};

// A cascade for patterns under uneven light.
class vlf_CompactQuadFeature : public vlf_CompactFeature<vlf_CompactQuadFeature, vlf_CompactQuadData> {
  ebs_CLASS(vlf_CompactQuadFeature);

  void fields(ebs_Fields& fieldsA) override;

  float activity(const vlf_Patch& patchA) const override;
  using vlf_Feature::evaluate;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
};
