#include "patch_detectors/vlf/CompactQuadFeature.h"

void vlf_QuadPattern::initCorners() {
  const auto sign = [this](int32 rowA, int32 colA) {
    if (rowA < 0 || rowA > 3 || colA < 0 || colA > 3) return 0;
    return sigE >> (4 * rowA + colA) & 1 ? 1 : -1;
  };
  for (int32 row = 0; row <= 4; ++row) {
    for (int32 col = 0; col <= 4; ++col) {
      cornersE[5 * row + col] = sign(row, col) - sign(row, col - 1) - sign(row - 1, col) + sign(row - 1, col - 1);
    }
  }
}

void vlf_QuadPattern::move(vlf_Move moveA) {
  uint16 sig = 0;
  for (int32 row = 0; row < 4; ++row) {
    for (int32 col = 0; col < 4; ++col) {
      const int32 target = moveA == vlf_ROTATE_RIGHT  ? 4 * col + 3 - row
                           : moveA == vlf_ROTATE_LEFT ? 4 * (3 - col) + row
                           : moveA == vlf_MIRROR_X    ? 4 * row + 3 - col
                                                      : 4 * (3 - row) + col;
      sig |= (sigE >> (4 * row + col) & 1) << target;
    }
  }
  sigE = sig;
  initCorners();
}

float vlf_QuadPattern::activity(const vlf_Cells& cellsA, float minVarianceA) const {
  const vlf_GridStats stats(cellsA, 4, minVarianceA);
  if (stats.deviationE == 0) return vlf_ThresholdTable::activity(0);
  uint32 sum = 0;
  const int32* row = cellsA.sumPtr;
  for (int32 i = 0; i < 25; i += 5, row += cellsA.rowStep) {
    for (int32 col = 0; col < 5; ++col) sum += cornersE[i + col] * static_cast<uint32>(row[col * cellsA.colStep]);
  }
  const float difference = static_cast<float>(static_cast<int32>(sum));
  return vlf_ThresholdTable::activity(static_cast<float>(difference / std::sqrt(double(stats.deviationE))));
}

void vlf_QuadPattern::signFields(ebs_Fields& fieldsA) {
  fieldsA.text(" sig = ").value(sigE).text("\n");
  if (fieldsA.reading()) initCorners();
}

void vlf_CompactQuadData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  signFields(fieldsA);
  tableFields(fieldsA);
}
