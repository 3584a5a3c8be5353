#pragma once

#include "patch_detectors/vlf/ThresholdTable.h"

// Compares the bright and dark cells of a 4 x 4 pattern, divided by the standard deviation of the pixels below it.
struct vlf_QuadPattern : vlf_ThresholdTable {
  static constexpr int32 cols() { return 4; }
  static constexpr int32 rows() { return 4; }
  void move(vlf_Move moveA);
  void check() const {}
  float activity(const vlf_Cells& cellsA, float minVarianceA) const;
  void signFields(ebs_Fields& fieldsA);

  // The sign of the cell in row r and column c is bit 4 * r + c: set for +1, clear for -1.
  uint16 sigE = 0;

 private:
  void initCorners();

  // How often each corner of the cells counts, row by row.
  int8 cornersE[25] = {};
};

// A cascade for patterns under uneven light.
template <class Self, class Atom, class Feature = vlf_Feature>
class vlf_QuadCascade : public vlf_CompactFeature<Self, Atom, Feature> {
 public:
  void fields(ebs_Fields& fieldsA) override;

  float activity(const vlf_Patch& patchA) const override { return this->sumStages(this->atomAdder(patchA)); }
  using Feature::evaluate;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override {
    return this->runStages(opinionA, this->atomAdder(patchA));
  }
};

struct vlf_CompactQuadData : vlf_CellGrid, vlf_QuadPattern {
  static constexpr char kName[] = "vlf_CompactQuadData";

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

class vlf_CompactQuadFeature : public vlf_QuadCascade<vlf_CompactQuadFeature, vlf_CompactQuadData> {
  ebs_CLASS(vlf_CompactQuadFeature);
};

template <class Self, class Atom, class Feature>
void vlf_QuadCascade<Self, Atom, Feature>::fields(ebs_Fields& fieldsA) {
  this->ebs_Object::fields(fieldsA);
  fieldsA.version(100, this->classId());
  fieldsA("patch width =    ", this->patchWidthE);
  fieldsA("patch height =   ", this->patchHeightE);
  fieldsA("min variance =   ", this->minVarianceE);
  fieldsA("stage size arr = ", this->stageSizeArrE);
  fieldsA("rej thr arr =    ", this->rejThrArrE);
  this->lastFields(fieldsA);
  if (fieldsA.reading()) this->checkIntegrity();
}
