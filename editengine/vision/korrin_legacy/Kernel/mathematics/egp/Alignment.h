#pragma once

#include "mathematics/ege/RBFMap.h"
#include "mathematics/egp/SpatialGraph.h"

// Transforms and warps from one graph onto another, and how alike two graphs are. All go by the nodes whose ids, from 0
// on, both graphs have. What few or badly placed nodes lead to stands with the point sets.

// In x and y.
ets_Float2DAlt egp_alt(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType typeA);
ets_Float3DAlt egp_alt3D(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType typeA);
// The pose of a model whose picture lies on the landmarks.
ets_Float3DAlt egp_rigidAlt(const egp_SpatialGraph& src3DA, const egp_SpatialGraph& dst2DA);

ege_RBFMap2D egp_createRBFMap(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType altTypeA,
                              ege_RBFType typeA);
void egp_initRBFMap(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ege_RBFMap2D& mapA,
                    ets_AltType altTypeA, ege_RBFType typeA);
void egp_initRBFMap3D(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ege_RBFMap3D& mapA,
                      ets_AltType altTypeA, ege_RBFType typeA);

// From 1 for the same positions in x and y down to 0. It is a half when the nodes lie as far from their partners as, on
// average, from the centre of the smaller graph.
float egp_graphSim(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A);
// The same for as many points in both sets, each paired with the one in its place.
float egp_clusterSim(const ege_Cluster2D& cluster1A, const ege_Cluster2D& cluster2A);
