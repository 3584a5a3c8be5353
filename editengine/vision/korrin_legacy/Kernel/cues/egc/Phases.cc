#include "cues/egc/Phases.h"

namespace {

constexpr float kRadiansPerUnit = 1 / egc_UNITS_PER_RADIAN;

// The displacement for which the phases agree best, by least squares.
class Fit {
 public:
  // Of a value with a wave vector in the directions of the image.
  void add(float kxA, float kyA, float phaseA, float weightA) {
    xE += weightA * kxA * phaseA;
    yE += weightA * kyA * phaseA;
    xxE += weightA * kxA * kxA;
    xyE += weightA * kxA * kyA;
    yyE += weightA * kyA * kyA;
  }

  // Leaves the displacement as it is when the values do not tell.
  void solve(ets_Float2DVec& dispA) const {
    const float det = xxE * yyE - xyE * xyE;
    if (det == 0) return;
    dispA.x = (yyE * xE - xyE * yE) / det;
    dispA.y = (xxE * yE - xyE * xE) / det;
  }

 private:
  float xE = 0;
  float yE = 0;
  float xxE = 0;
  float xyE = 0;
  float yyE = 0;
};

// What remains of the difference in phase when the displacement is made good, within half a turn.
float residual(const ebs_AbsPhase& value1A, const ebs_AbsPhase& value2A, float predictedA) {
  const int32 difference = value1A.phaseE.units() - value2A.phaseE.units();
  return static_cast<int16>(difference - egc_roundUnits(predictedA * egc_UNITS_PER_RADIAN)) * kRadiansPerUnit;
}

float estimate(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A, const egc_GaborParam& gaborParamA, int32 firstA,
               int32 countA, ets_Float2DVec& dispA) {
  dispA = {};
  if (countA < 2) return 0;
  const ets_Float2DVec* const k = gaborParamA.kArr().data();
  Fit fit;
  for (int32 i = firstA + countA - 1; i >= firstA; --i) {
    const float predicted = dispA.x * k[i].x - dispA.y * k[i].y;
    const float phase = residual(jet1A[i], jet2A[i], predicted) + predicted;
    fit.add(k[i].x, -k[i].y, phase, jet1A[i].absE * jet2A[i].absE);
    if (i == firstA || gaborParamA.beginsLevel(i)) fit.solve(dispA);
  }
  float similarity = 0;
  for (int32 i = firstA; i < firstA + countA; ++i) {
    const float rest = residual(jet1A[i], jet2A[i], dispA.x * k[i].x - dispA.y * k[i].y);
    similarity += jet1A[i].absE * jet2A[i].absE * (1 - rest * rest / 2);
  }
  return similarity;
}

}  // namespace

float egc_estimateDisp(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A, const egc_GaborParam& gaborParamA,
                       ets_Float2DVec& dispA) {
  return estimate(jet1A, jet2A, gaborParamA, 0, gaborParamA.size(), dispA);
}

float egc_estimateDispRange(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A, const egc_GaborParam& gaborParamA,
                            int32 firstA, int32 countA, ets_Float2DVec& dispA) {
  const float similarity = estimate(jet1A, jet2A, gaborParamA, firstA, countA, dispA);
  double norm1 = 0, norm2 = 0;
  for (int32 i = firstA; i < firstA + countA; ++i) {
    norm1 += jet1A[i].absE * jet1A[i].absE;
    norm2 += jet2A[i].absE * jet2A[i].absE;
  }
  const double norm = std::sqrt(norm1 * norm2);
  return norm > 0 ? similarity / norm : 0;
}
