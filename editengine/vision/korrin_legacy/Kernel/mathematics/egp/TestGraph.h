#pragma once

#include "mathematics/egp/SpatialGraph.h"

// For tests: nodes at the given positions, whose ids count on from the first.
inline egp_SpatialGraph egp_testGraph(std::initializer_list<ets_Float3DVec> positionsA, int32 firstIdA = 1) {
  egp_SpatialGraph graph;
  for (const ets_Float3DVec& position : positionsA) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = firstIdA++;
    node.posE = position;
  }
  return graph;
}
