#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "mathematics/ets/Maps.h"

// Scores a vector by one classifier after another. Each may refuse or accept it by itself: the score is then below -1/2
// or above 1/2. Otherwise it is how high the vector stands between their thresholds on average.
class vfh_ClassifierCascade : public ets_ScalarMap {
  ebs_CLASS(vfh_ClassifierCascade);

  void fields(ebs_Fields& fieldsA) override;
  float map(const ets_FloatVec& vecA) const override;

  ebs_ObjectArr clArrE;  // ets_FloatVecs, whose dot product counts, or ets_ScalarMaps
  ebs_FloatArr utArrE;   // what accepts
  ebs_FloatArr ltArrE;   // and what refuses
};
