#pragma once

#include <gtest/gtest.h>

#include "mathematics/egp/SpatialGraph.h"

// For tests: the eyes of the photograph "astronaut", with the ids 0 and 1.
namespace vlf_portrait {

// Where the pupils are.
inline const ets_Float2DVec kPupils[] = {{203.6f, 101.1f}, {246.4f, 103.6f}};

// Landmarks at some distance from them.
inline egp_SpatialGraph eyesBeside(const ets_Float2DVec& offset0A, const ets_Float2DVec& offset1A) {
  egp_SpatialGraph graph;
  for (const ets_Float2DVec& position : {kPupils[0] + offset0A, kPupils[1] + offset1A}) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = graph.nodeCount() - 1;
    node.posE = ets_Float3DVec(position);
  }
  return graph;
}

inline void expectEyes(const egp_SpatialGraph& graphA, float toleranceA) {
  for (const int32 eye : {0, 1}) {
    ASSERT_EQ(graphA.nodeIndex(eye), eye);
    EXPECT_LT((graphA.node(eye).posE.xy() - kPupils[eye]).norm(), toleranceA);
  }
}

}  // namespace vlf_portrait
