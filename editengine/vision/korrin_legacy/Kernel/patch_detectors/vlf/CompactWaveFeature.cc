#include "patch_detectors/vlf/CompactWaveFeature.h"

#include <array>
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

void vlf_WavePattern::move(vlf_Move moveA) {
  const int8 kx = kxE, ky = kyE;
  if (moveA == vlf_ROTATE_RIGHT) kxE = -ky, kyE = kx;
  if (moveA == vlf_ROTATE_LEFT) kxE = ky, kyE = -kx;
  if (moveA == vlf_MIRROR_X) kxE = -kx;
  if (moveA == vlf_MIRROR_Y) kyE = -ky;
}

void vlf_WavePattern::check() const {
  if (gaussStartE + gaussStepE * std::max(colsE - 1, 0) > 256) {
    throw ert_Error("vlf_WavePattern: Gaussian window out of range");
  }
}

float vlf_WavePattern::energy(const vlf_Cells& cellsA, float minVarianceA) const {
  const vlf_GridStats stats(cellsA, colsE, minVarianceA);
  if (stats.deviationE == 0) return 0;
  const Tables& table = tables();
  const auto window = [&](int32 iA) { return gaussStepE == 0 ? 1 : table.gauss[gaussStartE + iA * gaussStepE]; };
  // The phase is 0 in the middle of the grid.
  const auto firstPhase = [this](int8 kA) { return (colsE % 2 == 0 ? kA >> 1 : 0) - kA * (colsE >> 1); };
  const float mean = stats.sumE * static_cast<float>(1.0 / (colsE * colsE));
  float a = 0, b = 0;
  const int32* corner = cellsA.sumPtr;
  for (int32 row = 0; row < colsE; ++row, corner += cellsA.rowStep) {
    uint8 phase = static_cast<uint8>(firstPhase(kxE) + firstPhase(kyE) + row * kyE);
    float rowA = 0, rowB = 0;
    for (int32 col = 0; col < colsE; ++col, phase += kxE) {
      const float cell = static_cast<int32>(cellsA.sum(corner + col * cellsA.colStep, 1, 1));
      const float value = (cell - mean) * window(col);
      rowA += value * table.sine[phase];
      rowB += value * table.cosine(phase);
    }
    a += rowA * window(row);
    b += rowB * window(row);
  }
  return (a * a + b * b) / stats.deviationE;
}

float vlf_WavePattern::activity(const vlf_Cells& cellsA, float minVarianceA) const {
  return vlf_ThresholdTable::activity(energy(cellsA, minVarianceA));
}

void vlf_WavePattern::waveFields(ebs_Fields& fieldsA) {
  fieldsA.text(" kx = ").value(kxE).text(" ky = ").value(kyE).text("\n");
  fieldsA.text("gauss start = ").value(gaussStartE).text(" gauss step = ").value(gaussStepE).text(" ");
  tableFields(fieldsA);
}

void vlf_CompactWaveData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  waveFields(fieldsA);
}
