#pragma once

#include <limits>

#include "foundation/ebs/ObjectRef.h"
#include "mathematics/ets/Maps.h"
#include "mathematics/ets/Matrices.h"

// Records of the training of an est_SVM, as its tools leave them. The kernel does not train.

class est_SVMTrainParam : public ebs_Object {
  ebs_CLASS(est_SVMTrainParam);

  void fields(ebs_Fields& fieldsA) override;

  float smbE = std::numeric_limits<float>::max();
  float tolE = 0.001f;
  float epsE = 1e-6f;
  bool cacheMatrixE = false;
  int32 maxIterationsE = -1;
};

class est_SVMTrainData : public ebs_Object {
  ebs_CLASS(est_SVMTrainData);

  void fields(ebs_Fields& fieldsA) override;
  // Keeps the parameters.
  void free() override;

  ebs_RefTo<ets_ScalarRelation> kernelRefE;
  est_SVMTrainParam trainParamE;
  ets_FloatVecArr vecArrE;
  ebs_IntArr clsArrE;    // the class of each vector
  ebs_FloatArr alpArrE;  // multipliers
  ebs_FloatArr errArrE;
  int32 maxErrIndE = 0;
  int32 minErrIndE = 0;
  float rndSeedE = 0;
  ets_FloatVecArr kernelMatrixE;
  float thrE = 0;
};
