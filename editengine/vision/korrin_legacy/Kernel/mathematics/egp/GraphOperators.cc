#include "mathematics/egp/GraphOperators.h"

#include "mathematics/egp/Alignment.h"

void egp_StdGraphMetric::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

float egp_StdGraphMetric::sim(const egp_Graph& graph1A, const egp_Graph& graph2A) const {
  const auto* const graph1 = dynamic_cast<const egp_SpatialGraph*>(&graph1A);
  const auto* const graph2 = dynamic_cast<const egp_SpatialGraph*>(&graph2A);
  if (!graph1 || !graph2) {
    throw ert_Error("%s:\nboth graphs must be egp_SpatialGraph",
                    "float egp_StdGraphMetric::sim( const egp_Graph& graph1A, const egp_Graph& graph2A ) const");
  }
  return egp_graphSim(*graph1, *graph2);
}

void egp_StdRigidFit::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.optional("limit src to xy = ", limitSrcToXYE);
  fieldsA.optional("limit dst to xy = ", limitDstToXYE);
}

ets_Float3DAlt egp_StdRigidFit::alt(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA) const {
  if (!limitDstToXYE) {
    if (!limitSrcToXYE) return egp_alt3D(srcA, dstA, ets_RIGID);
    throw ert_Error(
        "%s:\nlimitSrcToXYE && !limitDstToXYE is not implemented",
        "ets_Float3DAlt egp_StdRigidFit::alt( const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA ) const");
  }
  if (!limitSrcToXYE) return egp_rigidAlt(srcA, dstA);
  const ets_Float2DAlt flat = egp_alt(srcA, dstA, ets_RIGID);
  ets_Float3DAlt alt(flat);
  alt.matE[2][2] = std::sqrt(std::max(flat.matE.det(), 0.0));
  return alt;
}
