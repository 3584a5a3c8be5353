#pragma once

#include <cfloat>

#include "patch_detectors/vlf/ThresholdTable.h"

// Measures how strongly the pixels below a grid of N x N cells vary with one spatial frequency, divided by their
// variance. A Gaussian window can weaken the outer cells, as in a Gabor filter.
struct vlf_WavePattern : vlf_ThresholdTable {
  int32 cols() const { return colsE; }
  int32 rows() const { return colsE; }
  void move(vlf_Move moveA);
  void check() const;
  float activity(const vlf_Cells& cellsA, float minVarianceA) const;
  // All but the grid.
  void waveFields(ebs_Fields& fieldsA);

  // How far the phase moves from cell to cell, in 1/256 of a turn.
  int8 kxE = 0;
  int8 kyE = 0;
  // Where the window's values begin in the table of the bell curve, and how far apart they are: 0 for no window.
  uint8 gaussStartE = 0;
  uint8 gaussStepE = 0;
  uint8 colsE = 0;  // N; belongs to the feature and is not streamed

 private:
  float energy(const vlf_Cells& cellsA, float minVarianceA) const;
};

// A cascade for textures. It can also accept a window before the last stage.
template <class Self, class Atom, class Feature = vlf_Feature>
class vlf_WaveCascade : public vlf_CompactFeature<Self, Atom, Feature> {
 public:
  void fields(ebs_Fields& fieldsA) override;

  float activity(const vlf_Patch& patchA) const override { return this->sumStages(this->atomAdder(patchA)); }
  using Feature::evaluate;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override {
    return this->runStages(opinionA, this->atomAdder(patchA), accThrArrE.data());
  }

 private:
  int32 colsE = 0;
  ebs_FloatArr accThrArrE;
};

struct vlf_CompactWaveData : vlf_CellGrid, vlf_WavePattern {
  static constexpr char kName[] = "vlf_CompactWaveData";

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

class vlf_CompactWaveFeature : public vlf_WaveCascade<vlf_CompactWaveFeature, vlf_CompactWaveData> {
  ebs_CLASS(vlf_CompactWaveFeature);
};

template <class Self, class Atom, class Feature>
void vlf_WaveCascade<Self, Atom, Feature>::fields(ebs_Fields& fieldsA) {
  this->ebs_Object::fields(fieldsA);
  fieldsA.version(100, this->classId());
  fieldsA("patch width =    ", this->patchWidthE);
  fieldsA("patch height =   ", this->patchHeightE);
  fieldsA("min variance =   ", this->minVarianceE);
  fieldsA("cols =           ", colsE);
  fieldsA("stage size arr = ", this->stageSizeArrE);
  fieldsA("acc thr arr =    ", accThrArrE);
  fieldsA("rej thr arr =    ", this->rejThrArrE);
  this->lastFields(fieldsA);
  if (fieldsA.writing()) return;
  const char* const name = this->classId().name();
  if (colsE != uint8(colsE)) fieldsA.error("%s: there is no grid of %i columns", name, colsE);
  for (Atom& atom : this->atomsE) atom.colsE = colsE;
  if (accThrArrE.size() == 0) {
    accThrArrE.size(this->rejThrArrE.size());
    accThrArrE.fill(FLT_MAX);
  }
  this->checkIntegrity();
  if (accThrArrE.size() < this->stages()) fieldsA.error("%s: acc thr arr is too short", name);
}
