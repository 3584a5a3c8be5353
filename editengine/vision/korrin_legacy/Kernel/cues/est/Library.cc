#include "cues/est/Library.h"

#include "cues/est/Estimates.h"
#include "cues/est/KalmanFilters.h"
#include "cues/est/SVM.h"
#include "cues/est/SVMTrainData.h"
#include "mathematics/ets/Library.h"

ebs_Object* est_create(uint32 classIdA) {
  ebs_Factory factory("est", classIdA);
  factory.make<est_FermiKernel>();
  factory.make<est_FloatLinEstResult>();
  factory.make<est_GaussianKernel>();
  factory.make<est_ICA>();
  factory.make<est_IdentityKernel>();
  factory.make<est_KalmanReg>();
  factory.make<est_KalmanSRIF>();
  factory.make<est_KalmanSeq>();
  factory.make<est_LDA>();
  factory.make<est_LinearEstimator>();
  factory.make<est_SVM>();
  factory.make<est_SVMTrainData>();
  factory.make<est_SVMTrainParam>();
  return factory.object();
}

void est_initLib() { static const ebs_Library library("est", est_create, {ets_initLib}); }
