#pragma once

#include "foundation/ert/Scratch.h"
#include "mathematics/ets/Points.h"

// Smooths a number that is measured at uneven times. What it has learnt so far is working state: it changes in const
// functions, and copies start without it.
class vtr_ScalarFilter : public ebs_Object {
  ebs_ABSTRACT_CLASS(vtr_ScalarFilter);

  vtr_ScalarFilter() = default;
  vtr_ScalarFilter(const vtr_ScalarFilter&) = default;

  virtual void reset() const = 0;
  // Takes a measurement and returns the smoothed value. The greater the weight, the less the measurement is trusted.
  virtual float update(double timeA, float valueA, float weightA) const = 0;
  // The value to expect at a time, after at least one measurement.
  virtual float predict(double timeA) const = 0;
};

// A constant-velocity Kalman filter, for a value that changes at a nearly constant rate. The first measurement after a
// reset is taken as it is, and so is the first after one with a negative time, which stands for none.
class vtr_KalmanScalarFilter : public vtr_ScalarFilter {
  ebs_CLASS(vtr_KalmanScalarFilter);

  void fields(ebs_Fields& fieldsA) override;

  void reset() const override { stateE.reset(); }
  float update(double timeA, float valueA, float weightA) const override;
  float predict(double timeA) const override;

  // Covariances: x of the value, y of its rate, z between both.
  ets_Float3DVec pInitE;  // at the first measurement
  ets_Float3DVec qE;      // what each step adds
  float rE = 0;           // of measurements with weight 1

 private:
  struct State {
    double value = 0, rate = 0;
    ets_Double3DVec p;  // as pInitE
    double time = -1;   // of the last measurement
  };

  mutable ert_Scratch<State> stateE;
};
