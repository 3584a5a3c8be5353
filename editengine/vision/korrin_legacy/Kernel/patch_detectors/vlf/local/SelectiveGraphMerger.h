#pragma once

#include "foundation/ebs/Arrays.h"
#include "mathematics/egp/GraphOperators.h"

// Joins two graphs of the same face. The model says which landmarks each of them contributes; those of both are
// blended.
class vlf_SelectiveGraphMerger : public egp_GraphMerger {
  ebs_CLASS(vlf_SelectiveGraphMerger);

  void fields(ebs_Fields& fieldsA) override;
  egp_SpatialGraph merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A) const override;

 private:
  ebs_IntArr idArr1E;
  ebs_IntArr idArr2E;
  // From 0 for the first graph to 1 for the second.
  float matBalanceE = 0;
  float nodeBalanceE = 0.5f;
};
