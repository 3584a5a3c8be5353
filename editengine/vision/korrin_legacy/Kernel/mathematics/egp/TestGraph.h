#pragma once

#include "mathematics/egp/SpatialGraph.h"

// For tests: nodes with the ids 1, 2, ... at the given positions.
inline egp_SpatialGraph egp_testGraph(std::initializer_list<ets_Float3DVec> positionsA) {
  egp_SpatialGraph graph;
  for (const ets_Float3DVec& position : positionsA) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = graph.nodeCount();
    node.posE = position;
  }
  return graph;
}
