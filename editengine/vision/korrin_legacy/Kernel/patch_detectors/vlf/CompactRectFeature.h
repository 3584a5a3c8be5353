#pragma once

#include <cmath>

#include "patch_detectors/vlf/CompactFeature.h"

// Compares the sums of a few equal cells: the shape that they form, and how to answer. The sum, divided by the window's
// standard deviation, chooses one of 16 answers.
struct vlf_RectPattern {
  int32 cols() const { return vlf_cellShapes[typeE].cols; }
  int32 rows() const { return vlf_cellShapes[typeE].rows; }
  void move(vlf_Move moveA);
  // normA is 2^14 / the standard deviation.
  int32 activity(const vlf_Cells& cellsA, int32 normA) const {
    const uint32 sum = vlf_cellSums[typeE](cellsA.sumPtr, cellsA.colStep, cellsA.rowStep);
    return vlf_shifted(actArrE[answer(sum, normA)], actShiftE);
  }
  // Which answer the sum of the cells chooses.
  int32 answer(uint32 sumA, int32 normA) const {
    const uint32 argument = sumA * argWeightE * static_cast<uint32>(normA) + static_cast<uint32>(argOffsetE);
    return std::clamp(static_cast<int32>(argument) >> 24, 0, 15);
  }
  // The last fields of such atoms.
  void answerFields(ebs_Fields& fieldsA);

  uint8 typeE = 0;  // one of vlf_cellShapes
  uint8 actShiftE = 0;
  uint16 argWeightE = 0;
  int8 actArrE[16] = {};
  int32 argOffsetE = 0;
};

// 2^14 / the standard deviation.
int32 vlf_rectNorm(float varianceA);

// The fastest cascade, on which the face detectors stand: integer sums, normalised once for the whole window.
template <class Self, class Atom, class Feature = vlf_Feature>
class vlf_RectCascade : public vlf_CompactFeature<Self, Atom, Feature> {
 public:
  float activity(const vlf_Patch& patchA) const override {
    const float variance = std::max(patchA.variance(invAreaE, groundVarianceE), this->minVarianceE);
    return this->sumStages(stageAdder(patchA, vlf_rectNorm(variance)));
  }
  // Rejects windows of too little variance. The forms with invSigmaA leave that to the caller.
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override {
    const float variance = patchA.variance(invAreaE, groundVarianceE);
    if (variance < this->minVarianceE) return opinionA.statusE = vlf_Opinion::REJECTED;
    return this->runStages(opinionA, stageAdder(patchA, vlf_rectNorm(variance)));
  }
  int32 evaluate(const vlf_Patch& patchA, float invSigmaA, vlf_Opinion& opinionA) const override {
    return this->runStages(opinionA, stageAdder(patchA, ebs_round(invSigmaA * 16384)));
  }
  using Feature::accept;
  int32 accept(const vlf_Patch& patchA, float invSigmaA) const override {
    vlf_Opinion opinion;
    return evaluate(patchA, invSigmaA, opinion);
  }

 protected:
  // The activity with that of a stage, whose atoms are summed in integers with 16 fractional bits.
  static float addStage(float activityA, uint32 stageA) {
    return static_cast<float>(activityA + static_cast<int32>(stageA) / 65536.0);
  }

  float invAreaE = 0;  // 1 / ( patch width x patch height )
  float groundVarianceE = 0;

 private:
  static auto stageAdder(const vlf_Patch& patchA, int32 normA) {
    return [&patchA, normA](float activityA, std::span<const Atom> stageA) {
      uint32 sum = 0;
      for (const Atom& atom : stageA) sum += static_cast<uint32>(atom.activity(atom.cells(patchA), normA));
      return addStage(activityA, sum);
    };
  }
};

struct vlf_CompactRectData : vlf_CellGrid, vlf_RectPattern {
  static constexpr char kName[] = "vlf_CompactRectData";

  void check() const;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

class vlf_CompactRectFeature : public vlf_RectCascade<vlf_CompactRectFeature, vlf_CompactRectData> {
  ebs_CLASS(vlf_CompactRectFeature);

  void fields(ebs_Fields& fieldsA) override;
  void evaluateAll(const vlf_Patch& patchA, std::span<const ets_Int2DVec> cornersA,
                   std::span<vlf_Opinion> opinionsA) const override;
};
