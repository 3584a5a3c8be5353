#include "patch_detectors/vlf/Opinion.h"

#include <cmath>

void vlf_Opinion::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  verdictFields(fieldsA);
  fieldsA("hit = ", hitE);
}

void vlf_Opinion::verdictFields(ebs_Fields& fieldsA) {
  fieldsA("activity =   ", activityE);
  fieldsA("stage =      ", stageE);
  fieldsA("stages =     ", stagesE);
  fieldsA("status =     ", statusE);
  fieldsA("confidence = ", confidenceE);
}

void vlf_Opinion::reset() {
  activityE = confidenceE = 0;
  stageE = stagesE = 0;
  statusE = REJECTED;
}

double vlf_Opinion::weight(float stageBaseA, int32 activeStagesA) const {
  return confidenceE * std::pow(double(stageBaseA), std::max(missingStages(activeStagesA), 0));
}

double vlf_Opinion::score() const {
  const double half = 0.5 * (0.001f * confidenceE);
  return (statusE > PASSED ? stagesE : stageE) + 0.5 + 0.5 * std::tanh(half);
}
