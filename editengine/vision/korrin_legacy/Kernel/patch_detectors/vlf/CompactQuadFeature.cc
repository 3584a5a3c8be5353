#include "patch_detectors/vlf/CompactQuadFeature.h"

void vlf_CompactQuadData::initCorners() {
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

void vlf_CompactQuadData::move(vlf_Move moveA) {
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

float vlf_CompactQuadData::activity(const vlf_Patch& patchA, float minVarianceA) const {
  const vlf_GridStats stats(*this, 4, patchA, minVarianceA);
  if (stats.deviationE == 0) return vlf_ThresholdTable::activity(0);
  uint32 sum = 0;
  const int32* row = corner(patchA, patchA.sumPtrE);
  for (int32 i = 0; i < 25; i += 5, row += hE * patchA.intWidthE) {
    for (int32 col = 0; col < 5; ++col) sum += cornersE[i + col] * static_cast<uint32>(row[col * wE]);
  }
  const float difference = static_cast<float>(static_cast<int32>(sum));
  return vlf_ThresholdTable::activity(static_cast<float>(difference / std::sqrt(double(stats.deviationE))));
}

void vlf_CompactQuadData::fields(ebs_Fields& fieldsA) {
  fieldsA.text("x = ").value(xE).text(" y = ").value(yE).text(" w = ").value(wE).text(" h = ").value(hE);
  fieldsA.text(" sig = ").value(sigE).text("\n");
  tableFields(fieldsA);
  if (fieldsA.reading()) initCorners();
}

void vlf_CompactQuadFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =    ", patchWidthE);
  fieldsA("patch height =   ", patchHeightE);
  fieldsA("min variance =   ", minVarianceE);
  fieldsA("stage size arr = ", stageSizeArrE);
  fieldsA("rej thr arr =    ", rejThrArrE);
  lastFields(fieldsA);
  if (fieldsA.reading()) checkIntegrity();
}

float vlf_CompactQuadFeature::activity(const vlf_Patch& patchA) const { return sumStages(atomAdder(patchA)); }

int32 vlf_CompactQuadFeature::evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const {
  return runStages(opinionA, atomAdder(patchA));
}
