#include "cues/est/KalmanFilters.h"

#include <utility>

#include "cues/est/Library.h"
#include "foundation/ebs/ObjectTest.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;

namespace {

std::string warnings;

struct KalmanFilters : testing::Test {
  KalmanFilters() {
    est_initLib();
    warnings.clear();
    ert_setWarningCallback([](const char* warningA) { warnings += warningA; });
  }
  ~KalmanFilters() override { ert_setWarningCallback(nullptr); }

  // A point that moves on a line, at a speed that changes by chance: the state is its place and speed. Up to two
  // measurements tell where it is.
  static est_KalmanModel movingPoint() {
    est_KalmanModel model(2, 2, 1, 2, 2, 0);
    model.initStateCovE[0] = {4, 0.5f};
    model.initStateCovE[1] = {0.5f, 1};
    model.mexNoiseCovE[0][0] = 0.25f;
    model.mexNoiseCovE[1][1] = 1;
    model.controlInputE[1][0] = 1;
    model.transCoeff(0, 0)[0] = model.transCoeff(1, 1)[0] = model.transCoeff(0, 1)[1] = 1;
    model.procNoiseCovCoeff(0, 0)[1] = 0.01f;
    model.procNoiseCovCoeff(1, 1)[1] = 0.04f;
    return model;
  }
};

TEST_F(KalmanFilters, AgreeAfterManyMeasurements) {
  est_KalmanReg reg;
  est_KalmanSeq seq;
  est_KalmanSRIF srif;
  est_Kalman* const filters[] = {&reg, &seq, &srif};
  double random = 0.5, speed = 1, place = 3;
  for (est_Kalman* const filter : filters) filter->model(movingPoint());
  for (int32 step = 0; step < 100; ++step) {
    const float timeStep = step % 3 == 0 ? 0.1f : 0.25f;
    ets_FloatVec mexs;
    for (int32 i = 0; i <= step % 2; ++i) {  // now one measurement, now two
      random = ebs_randomDouble(random);
      mexs.append(static_cast<float>(place + random - 0.5));
    }
    for (est_Kalman* const filter : filters) {
      ets_FloatMat rows(2, mexs.size());
      for (ets_FloatVec& row : rows) row = {1, 0};
      filter->setAbsMex(mexs, rows);
      filter->mexsUpdate();
      filter->control({step == 50 ? -2.0f : 0.0f});
      filter->timeUpdate(timeStep);
      SCOPED_TRACE(filter->classId().name() + (" in step " + std::to_string(step)));
      const ets_FloatMat cov = filter->stateCov(), regCov = reg.stateCov();
      for (int32 i = 0; i < 2; ++i) {
        EXPECT_NEAR(filter->state()[i], reg.state()[i], 1e-3);
        for (int32 j = 0; j < 2; ++j) EXPECT_NEAR(cov[i][j], regCov[i][j], 1e-3);
      }
    }
    place += speed * timeStep;
    if (step == 50) speed = -1;
  }
  EXPECT_NEAR(reg.state()[0], place, 0.5);
  EXPECT_NEAR(reg.state()[1], speed, 0.5);
  EXPECT_EQ(warnings, "");
  for (const est_Kalman* const filter : filters) ebs_testStreams(*filter);
}

TEST_F(KalmanFilters, KeepThePolynomialsOfAlmostTheSameTimeStep) {
  est_KalmanReg filter;
  filter.model(movingPoint());
  filter.state({0, 1});
  filter.timeUpdate(0.5f);
  EXPECT_THAT(filter.state(), ElementsAre(0.5f, 1));
  filter.timeUpdate(0.5000005f);
  EXPECT_EQ(filter.model().timeStepE, 0.5f);
  filter.timeUpdate(2);
  EXPECT_THAT(filter.state(), ElementsAre(3, 1));
}

TEST_F(KalmanFilters, LeaveThePredictionToTheCaller) {
  est_KalmanModel model = movingPoint();
  model.systemClassE = 1;
  est_KalmanReg reg;
  est_KalmanSRIF srif;
  for (est_Kalman* const filter : {static_cast<est_Kalman*>(&reg), static_cast<est_Kalman*>(&srif)}) {
    filter->model(model);
    ets_FloatMat doubled;
    doubled.setIdentity(2);
    filter->trans(doubled * 2);
    filter->state({7, 8});
    filter->timeUpdate(1);
    EXPECT_THAT(filter->state(), ElementsAre(7, 8));
    EXPECT_THAT(filter->stateCov()[0], ElementsAre(FloatNear(16.01f, 1e-4f), FloatNear(2, 1e-4f)));
  }
}

TEST_F(KalmanFilters, WarnAboutMeasurementsThatDoNotFit) {
  est_KalmanSeq seq;
  seq.model(movingPoint());
  ets_FloatMat rows(2, 3);
  for (ets_FloatVec& row : rows) row = {1, 0};
  rows[0] = {1};
  seq.setAbsMex({1, 1, 100}, rows);
  seq.mexNoiseCov(0, 1, 3);
  EXPECT_THAT(warnings, HasSubstr("exceed the max number 2"));
  EXPECT_THAT(warnings, HasSubstr("est_KalmanSeq::setAbsMex( float absA, ets_FloatVec cA ): jacobian"));
  EXPECT_THAT(warnings, HasSubstr("off-diagonal"));
  seq.mexsUpdate();
  EXPECT_NEAR(seq.state()[0], 1, 0.1);
  seq.mexsUpdate();
  EXPECT_NEAR(seq.state()[0], 1, 0.1);

  est_KalmanSRIF srif;
  srif.model(movingPoint());
  srif.timeUpdate(1);
  warnings.clear();
  srif.timeUpdate(1);
  EXPECT_THAT(warnings, HasSubstr("must alternate"));
}

TEST_F(KalmanFilters, RefuseWhatCannotBeInverted) {
  est_KalmanModel model = movingPoint();
  model.initStateCovE.fill(0);
  model.mexNoiseCovE[0][0] = 1e-21f;
  est_KalmanReg reg;
  est_KalmanSeq seq;
  for (est_Kalman* const filter : {static_cast<est_Kalman*>(&reg), static_cast<est_Kalman*>(&seq)}) {
    filter->model(model);
    filter->setAbsMex(1, {1, 0});
    EXPECT_EQ(ert_messageOf([&] { filter->mexsUpdate(); }),
              "ert_Error Kalman: mexsUpdate: gain comp.: non-invertible!");
    EXPECT_THAT(std::exchange(warnings, ""), HasSubstr("poorly conditioned"));
    EXPECT_THAT(filter->state(), ElementsAre(0, 0));
    filter->mexsUpdate();  // the measurement is gone
  }
  est_KalmanSRIF srif;
  srif.model(model);
  EXPECT_THAT(ert_messageOf([&] { srif.mexsUpdate(); }), HasSubstr("initial state covariance matrix is not decomp"));
  model = movingPoint();
  model.procNoiseCoeffOrderE = INT32_MIN;
  srif.model(model);
  EXPECT_THAT(ert_messageOf([&] { srif.timeUpdate(1); }), HasSubstr("computing the process noise data equation"));

  model.controlInputE.size(1, 3);
  EXPECT_THROW(srif.model(model), ert_RangeError);
}

}  // namespace
