#include "patch_detectors/vpf/RollEstimator.h"

#include <cfloat>
#include <cmath>

#include "patch_detectors/vpf/FeatureRef.h"

void vpf_RollEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("feature arr = ", featureArrE);
  if (!fieldsA.reading()) return;
  turnedE.reset();
  if (featureArrE.size() > 0 && !fits(featureArrE[0].patchWidth(), featureArrE[0].patchWidth())) {
    fieldsA.error("features of a roll estimator need square patches of the same size");
  }
}

bool vpf_RollEstimator::fits(int32 widthA, int32 heightA) const {
  for (int32 i = 0; i < featureArrE.size(); ++i) {
    if (featureArrE[i].patchWidth() != widthA || featureArrE[i].patchHeight() != heightA) return false;
  }
  return true;
}

const vpf_Feature& vpf_RollEstimator::feature(int32 stepA) const {
  const int32 variants = featureArrE.size();
  if (stepA < variants) return featureArrE[stepA];
  turnedE->resize(4 * variants);
  ebs_RefTo<vpf_Feature>& turned = (*turnedE)[stepA];
  if (!turned) {
    turned = featureArrE[stepA % variants];
    vpf_rotate(*turned, stepA / variants);
  }
  return *turned;
}

float vpf_RollEstimator::estimate(const int32* satA, int32 satStrideA, float invDevA, float rollMidDegA,
                                  float rollRangeDegA, float* scoreA) const {
  const float step = static_cast<float>(90.0 / featureArrE.size());
  float best = -FLT_MAX, angle = 0;
  for (int32 k = 0; k < 4 * featureArrE.size(); ++k) {
    const float roll = k * step < 180 ? k * step : k * step - 360;
    const float distance = std::abs(roll - rollMidDegA);
    if (!(std::min(distance, 360 - distance) < rollRangeDegA * 0.5f)) continue;
    const float score = feature(k).activity(satA, satStrideA, invDevA);
    if (score > best) {
      best = score;
      angle = roll;
    }
  }
  if (scoreA) *scoreA = best;
  return angle;
}
