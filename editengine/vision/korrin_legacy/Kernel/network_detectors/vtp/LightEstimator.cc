/*
 * Estimates the light on a face by warping a copy of the mesh onto its landmarks and building a
 * model from the image under it.
 */
#include "network_detectors/vtp/LightEstimator.h"

#include "network_detectors/vtp/Model.h"

void vtp_LightEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("mesh =     ", meshE);
    fieldsA("relative = ", relativeE);
    fieldsA("ref distance = ", refDistanceE);
  });
}

ets_FloatVec vtp_LightEstimator::process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  constexpr char kSignature[] =
      "ets_FloatVec vtp_LightEstimator::process( const eim_Image& imageA, const egp_SpatialGraph& graphA ) const";
  if (!meshE) throw ert_Error("%s:\nmesh missing", kSignature);
  if (!(refDistanceE.valueE > 0)) {
    throw ert_Error("%s:\nthe distance of the reference nodes (%i,%i) is not positive", kSignature, refDistanceE.id1E,
                    refDistanceE.id2E);
  }
  const float distance = refDistanceE.distance(graphA);
  // Written as a negation so that a distance that is not a number is turned away too.
  if (!(distance > 0 && distance <= 10.0f * imageA.width())) return {0, 0, 0, 1};
  vtp_Mesh mesh = *meshE;
  mesh.warp(graphA);
  vtp_Model model;
  // The last argument is the reduction: landmarks 120 pixels apart with a reference value of 40
  // give 3, and smaller faces stay at 1.
  model.create(mesh, imageA, false, ebs_toInt32(std::max(1.0, double(distance) / refDistanceE.valueE)));
  return model.light(relativeE);
}
