#pragma once

#include "patch_detectors/vlf/CompactFeature.h"

// How atoms with a fractional argument answer: scaled to an integer, it falls between two of 15 ascending thresholds,
// which choose one of 16 answers.
struct vlf_ThresholdTable {
  float activity(float argumentA) const;
  // The last fields of such atoms.
  void tableFields(ebs_Fields& fieldsA);

  uint8 actShiftE = 0;
  uint8 thrArrE[15] = {};
  int8 actArrE[16] = {};
  float argWeightE = 0;
  float argOffsetE = 0;
};

// The pixels below a grid of N x N cells: their sum, and their variance x the square of their number, which is 0 unless
// the variance exceeds a limit.
struct vlf_GridStats {
  vlf_GridStats(const vlf_Cells& cellsA, int32 colsA, float minVarianceA);

  float sumE;
  float deviationE;
};
