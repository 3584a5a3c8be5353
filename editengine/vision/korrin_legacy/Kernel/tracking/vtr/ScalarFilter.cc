/*
 * Estimates a value and its rate: each update carries the last estimate forward to the new time,
 * then corrects it by the error of that prediction.
 */
#include "tracking/vtr/ScalarFilter.h"

void vtr_KalmanScalarFilter::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("p init = ", pInitE);
  fieldsA("q =      ", qE);
  fieldsA("r =      ", rE);
}

float vtr_KalmanScalarFilter::update(double timeA, float valueA, float weightA) const {
  State& state = *stateE;
  if (state.time < 0) {
    state = {valueA, 0, pInitE, timeA};
    return valueA;
  }
  const double step = timeA - state.time;
  const ets_Double3DVec p(state.p.x + 2 * step * state.p.z + step * step * state.p.y + qE.x, state.p.y + qE.y,
                          state.p.z + step * state.p.y + qE.z);
  // With p.x = 3 and weight times rE = 1 the gain is 0.75, so a prediction of 10 and a measurement
  // of 14 give 13.
  const double variance = p.x + double(weightA) * rE;
  // Without variance both gains are 0, which avoids a division by zero and lets the prediction
  // stand.
  const double valueGain = variance > 0 ? p.x / variance : 0, rateGain = variance > 0 ? p.z / variance : 0;
  const double predicted = state.value + state.rate * step, error = valueA - predicted;
  state.value = predicted + valueGain * error;
  state.rate += rateGain * error;
  state.p = {p.x - valueGain * p.x, p.y - rateGain * p.z, p.z - valueGain * p.z};
  state.time = timeA;
  return static_cast<float>(state.value);
}

float vtr_KalmanScalarFilter::predict(double timeA) const {
  return static_cast<float>(stateE->value + stateE->rate * (timeA - stateE->time));
}
