#pragma once

#include "patch_detectors/vlf/CompactFeature.h"

// Compares the sums of a few equal rectangles: x, y, w, h, the shape that they form, and how to answer. The sum,
// divided by the window's standard deviation, chooses one of 16 answers.
struct vlf_CompactRectData : vlf_CellGrid {
  static constexpr char kName[] = "vlf_CompactRectData";

  int32 width() const { return vlf_cellShapes[typeE].cols * wE; }
  int32 height() const { return vlf_cellShapes[typeE].rows * hE; }
  void move(vlf_Move moveA);
  void check() const;
  // normA is 2^14 / the standard deviation.
  int32 activity(const vlf_Patch& patchA, int32 normA) const {
    const uint32 sum = vlf_cellSums[typeE](corner(patchA, patchA.sumPtrE), wE, hE * patchA.intWidthE) * argWeightE;
    const int32 argument = static_cast<int32>(sum * static_cast<uint32>(normA) + static_cast<uint32>(argOffsetE));
    return vlf_shifted(actArrE[std::clamp(argument >> 24, 0, 15)], actShiftE);
  }
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

  uint8 typeE = 0;  // one of vlf_cellShapes
  uint8 actShiftE = 0;
  uint16 argWeightE = 0;
  int8 actArrE[16] = {};
  int32 argOffsetE = 0;
};

// The fastest cascade, on which the face detectors stand: integer sums, normalised once for the whole window.
class vlf_CompactRectFeature : public vlf_CompactFeature<vlf_CompactRectFeature, vlf_CompactRectData> {
  ebs_CLASS(vlf_CompactRectFeature);

  void fields(ebs_Fields& fieldsA) override;

  float activity(const vlf_Patch& patchA) const override;
  // Rejects windows of too little variance. The forms with invSigmaA leave that to the caller.
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  int32 evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const override;
  using vlf_Feature::accept;
  int32 accept(const vlf_Patch& patchA, float invSigmaA) const override;

 private:
  int32 run(const vlf_Patch& patchA, int32 normA, vlf_Opinion& opinionA) const;

  float invAreaE = 0;  // 1 / ( patch width x patch height )
  float groundVarianceE = 0;
};
