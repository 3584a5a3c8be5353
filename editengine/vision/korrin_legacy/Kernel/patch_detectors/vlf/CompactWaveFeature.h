#pragma once

#include "patch_detectors/vlf/ThresholdTable.h"

// Measures how strongly the pixels below a grid of N x N cells vary with one spatial frequency, divided by their
// variance. A Gaussian window can weaken the outer cells.
struct vlf_CompactWaveData : vlf_CellGrid, vlf_ThresholdTable {
  static constexpr char kName[] = "vlf_CompactWaveData";

  int32 width() const { return colsE * wE; }
  int32 height() const { return colsE * hE; }
  void move(vlf_Move moveA);
  void check() const;
  float activity(const vlf_Patch& patchA, float minVarianceA) const;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

  // How far the phase moves from cell to cell, in 1/256 of a turn.
  int8 kxE = 0;
  int8 kyE = 0;
  // Where the window's values begin in the table of the bell curve, and how far apart they are: 0 for no window.
  uint8 gaussStartE = 0;
  uint8 gaussStepE = 0;
  uint8 colsE = 0;  // N; belongs to the feature and is not streamed

 private:
  float energy(const vlf_Patch& patchA, float minVarianceA) const;
};

// A cascade for textures. It can also accept a window before the last stage.
class vlf_CompactWaveFeature : public vlf_CompactFeature<vlf_CompactWaveFeature, vlf_CompactWaveData> {
  ebs_CLASS(vlf_CompactWaveFeature);

  void fields(ebs_Fields& fieldsA) override;

  float activity(const vlf_Patch& patchA) const override;
  using vlf_Feature::evaluate;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;

 private:
  int32 colsE = 0;
  ebs_FloatArr accThrArrE;
};
