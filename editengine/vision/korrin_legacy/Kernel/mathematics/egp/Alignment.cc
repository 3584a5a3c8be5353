#include "mathematics/egp/Alignment.h"

namespace {

// The shared nodes of both graphs, in the order of the first.
struct Shared {
  Shared(const egp_SpatialGraph& aA, const egp_SpatialGraph& bA) {
    ebs_IntArr ids;
    for (const int32 id : ebs_intersection(aA.nodeIdArr(), bA.nodeIdArr())) {
      if (id >= 0) ids.append(id);
    }
    a = aA.cluster3D(aA.nodeIndexArr(ids));
    b = bA.cluster3D(bA.nodeIndexArr(ids));
  }

  ege_Cluster2D a2D() const { return ege_Cluster2D(a); }
  ege_Cluster2D b2D() const { return ege_Cluster2D(b); }

  ege_Cluster3D a, b;
};

template <class Map, class Cluster>
void initMap(const Cluster& srcA, const Cluster& dstA, Map& mapA, ets_AltType altTypeA, ege_RBFType typeA) {
  mapA.setType(typeA);
  mapA.setAltType(altTypeA);
  mapA.setSrcCluster(srcA);
  mapA.setDstCluster(dstA);
  mapA.init();
}

}  // namespace

ets_Float2DAlt egp_alt(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType typeA) {
  const Shared shared(srcA, dstA);
  return shared.a2D().alt(shared.b2D(), typeA);
}

ets_Float3DAlt egp_alt3D(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType typeA) {
  const Shared shared(srcA, dstA);
  return shared.a.alt(shared.b, typeA);
}

ets_Float3DAlt egp_rigidAlt(const egp_SpatialGraph& src3DA, const egp_SpatialGraph& dst2DA) {
  const Shared shared(src3DA, dst2DA);
  return ege_rigidAlt(shared.a, shared.b2D());
}

ege_RBFMap2D egp_createRBFMap(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ets_AltType altTypeA,
                              ege_RBFType typeA) {
  ege_RBFMap2D map;
  egp_initRBFMap(srcA, dstA, map, altTypeA, typeA);
  return map;
}

void egp_initRBFMap(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ege_RBFMap2D& mapA,
                    ets_AltType altTypeA, ege_RBFType typeA) {
  const Shared shared(srcA, dstA);
  initMap(shared.a2D(), shared.b2D(), mapA, altTypeA, typeA);
}

void egp_initRBFMap3D(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA, ege_RBFMap3D& mapA,
                      ets_AltType altTypeA, ege_RBFType typeA) {
  const Shared shared(srcA, dstA);
  initMap(shared.a, shared.b, mapA, altTypeA, typeA);
}

float egp_graphSim(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A) {
  const Shared shared(graph1A, graph2A);
  return egp_clusterSim(shared.a2D(), shared.b2D());
}

float egp_clusterSim(const ege_Cluster2D& cluster1A, const ege_Cluster2D& cluster2A) {
  const float radius = std::min(cluster1A.rmsRadius(), cluster2A.rmsRadius());
  if (radius < 1e-10) return 0;
  double sum = 0;
  for (int32 i = 0; i < cluster1A.size(); ++i) sum += (cluster1A[i] - cluster2A[i]).sqrNorm();
  return radius / (std::sqrt(sum / cluster1A.size()) + radius);
}
