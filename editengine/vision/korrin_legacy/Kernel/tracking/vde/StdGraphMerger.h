#pragma once

#include "mathematics/egp/GraphOperators.h"

// Blends two graphs of the same landmarks.
class vde_StdGraphMerger : public egp_GraphMerger {
  ebs_CLASS(vde_StdGraphMerger);

  void fields(ebs_Fields& fieldsA) override;
  egp_SpatialGraph merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A) const override;

  // Whether nodes stay that only the first, or only the second graph has.
  bool useUnmatched1E = true;
  bool useUnmatched2E = false;
  // The second graph's weight, from 0 to 1, in the principal matrix and in the positions.
  float matBalanceE = 0;
  float nodeBalanceE = 0.5;
};
