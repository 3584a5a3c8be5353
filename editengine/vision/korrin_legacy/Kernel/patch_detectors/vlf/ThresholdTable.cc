#include "patch_detectors/vlf/ThresholdTable.h"

float vlf_ThresholdTable::activity(float argumentA) const {
  const int32 argument = ebs_round((argumentA + argOffsetE) * argWeightE);
  int32 i = 15;
  for (int32 step = 8; step > 0; step /= 2) {
    if (argument < thrArrE[i - step]) i -= step;
  }
  return vlf_shifted(actArrE[i], actShiftE) / 65536.0f;
}

void vlf_ThresholdTable::tableFields(ebs_Fields& fieldsA) {
  fieldsA.text("arg weight = ").value(argWeightE).text(" arg offset = ").value(argOffsetE).text("\n");
  vlf_atomArray(fieldsA, "thr arr = ", thrArrE);
  vlf_atomArray(fieldsA, "act arr = ", actArrE);
  fieldsA.text("act shift = ").value(actShiftE);
}

vlf_GridStats::vlf_GridStats(const vlf_Cells& cellsA, int32 colsA, float minVarianceA) {
  const float count = colsA * colsA * cellsA.pixels;
  const float squares = cellsA.sum(cellsA.squareSumPtr, colsA, colsA);
  sumE = cellsA.sum(cellsA.sumPtr, colsA, colsA);
  deviationE = count * squares - sumE * sumE;
  if (!(deviationE > count * count * minVarianceA)) deviationE = 0;
}
