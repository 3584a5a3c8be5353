#include "patch_detectors/vlf/CompactWaveFeature.h"

#include <array>
#include <cfloat>
#include <cmath>
#include <numbers>

namespace {

struct Tables {
  Tables() {
    for (size_t i = 0; i < sine.size(); ++i) sine[i] = static_cast<float>(std::sin(2 * std::numbers::pi * i / 256));
    for (size_t i = 0; i < gauss.size(); ++i) {
      const double distance = (double(i) - 128) / 128;
      gauss[i] = static_cast<float>(std::exp(-9 * distance * distance));
    }
  }
  float cosine(uint8 phaseA) const { return sine[uint8(phaseA + 64)]; }

  std::array<float, 256> sine;
  std::array<float, 257> gauss;
};

const Tables& tables() {
  static const Tables tables;
  return tables;
}

}  // namespace

void vlf_CompactWaveData::move(vlf_Move moveA) {
  const int8 kx = kxE, ky = kyE;
  if (moveA == vlf_ROTATE_RIGHT) kxE = -ky, kyE = kx;
  if (moveA == vlf_ROTATE_LEFT) kxE = ky, kyE = -kx;
  if (moveA == vlf_MIRROR_X) kxE = -kx;
  if (moveA == vlf_MIRROR_Y) kyE = -ky;
}

void vlf_CompactWaveData::check() const {
  if (gaussStartE + gaussStepE * std::max(colsE - 1, 0) > 256) {
    throw ert_Error("void vlf_CompactWaveData::checkIntegrity() const:\nGaussian window out of range");
  }
}

float vlf_CompactWaveData::energy(const vlf_Patch& patchA, float minVarianceA) const {
  const vlf_GridStats stats(*this, colsE, patchA, minVarianceA);
  if (stats.deviationE == 0) return 0;
  const Tables& table = tables();
  const auto window = [&](int32 iA) { return gaussStepE == 0 ? 1 : table.gauss[gaussStartE + iA * gaussStepE]; };
  // The phase is 0 in the middle of the grid.
  const auto firstPhase = [this](int8 kA) { return (colsE % 2 == 0 ? kA >> 1 : 0) - kA * (colsE >> 1); };
  const float mean = stats.sumE * static_cast<float>(1.0 / (colsE * colsE));
  float a = 0, b = 0;
  const int32* cells = corner(patchA, patchA.sumPtrE);
  for (int32 row = 0; row < colsE; ++row, cells += hE * patchA.intWidthE) {
    uint8 phase = static_cast<uint8>(firstPhase(kxE) + firstPhase(kyE) + row * kyE);
    float rowA = 0, rowB = 0;
    for (int32 col = 0; col < colsE; ++col, phase += kxE) {
      const float cell = static_cast<int32>(vlf_rectSum(cells + col * wE, wE, hE, patchA.intWidthE));
      const float value = (cell - mean) * window(col);
      rowA += value * table.sine[phase];
      rowB += value * table.cosine(phase);
    }
    a += rowA * window(row);
    b += rowB * window(row);
  }
  return (a * a + b * b) / stats.deviationE;
}

float vlf_CompactWaveData::activity(const vlf_Patch& patchA, float minVarianceA) const {
  return vlf_ThresholdTable::activity(energy(patchA, minVarianceA));
}

void vlf_CompactWaveData::fields(ebs_Fields& fieldsA) {
  fieldsA.text("x = ").value(xE).text(" y = ").value(yE).text(" w = ").value(wE).text(" h = ").value(hE);
  fieldsA.text(" kx = ").value(kxE).text(" ky = ").value(kyE).text("\n");
  fieldsA.text("gauss start = ").value(gaussStartE).text(" gauss step = ").value(gaussStepE).text(" ");
  tableFields(fieldsA);
}

void vlf_CompactWaveFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =    ", patchWidthE);
  fieldsA("patch height =   ", patchHeightE);
  fieldsA("min variance =   ", minVarianceE);
  fieldsA("cols =           ", colsE);
  fieldsA("stage size arr = ", stageSizeArrE);
  fieldsA("acc thr arr =    ", accThrArrE);
  fieldsA("rej thr arr =    ", rejThrArrE);
  lastFields(fieldsA);
  if (fieldsA.writing()) return;
  if (colsE != uint8(colsE)) fieldsA.error("vlf_CompactWaveFeature: there is no grid of %i columns", colsE);
  for (vlf_CompactWaveData& atom : atomsE) atom.colsE = colsE;
  if (accThrArrE.size() == 0) {
    accThrArrE.size(rejThrArrE.size());
    accThrArrE.fill(FLT_MAX);
  }
  checkIntegrity();
  if (accThrArrE.size() < stages()) fieldsA.error("vlf_CompactWaveFeature: acc thr arr is too short");
}

float vlf_CompactWaveFeature::activity(const vlf_Patch& patchA) const { return sumStages(atomAdder(patchA)); }

int32 vlf_CompactWaveFeature::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  return runStages(opinionA, atomAdder(patchA), accThrArrE.data());
}
