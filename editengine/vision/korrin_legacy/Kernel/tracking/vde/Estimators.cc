#include "tracking/vde/Estimators.h"

#include "foundation/ebs/Fields.h"

egp_SpatialGraph vde_SurfaceEstimator::surface(const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph surface;
  process(graphA, surface);
  return surface;
}

egp_SpatialGraph vde_SurfaceEstimator::surface(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph surface;
  process(imageA, graphA, surface);
  return surface;
}

void vde_StdSurfaceEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { fieldsA("graph = ", graphE); });
}

void vde_StdSurfaceEstimator::process(const egp_SpatialGraph& graphA, egp_SpatialGraph& surfaceA) const {
  if (!graphE) {
    throw ert_Error(
        "%s:\ngraphE not defined",
        "void vde_StdSurfaceEstimator::process( const egp_SpatialGraph& graphA, egp_SpatialGraph& surfaceA ) const");
  }
  const ets_Float3DMat pose = graphA.principalMatE;  // both graphs may be the same
  surfaceA = graphE.object<egp_SpatialGraph>();
  surfaceA.transform(pose, {});
  surfaceA.principalMatE = pose;
}
