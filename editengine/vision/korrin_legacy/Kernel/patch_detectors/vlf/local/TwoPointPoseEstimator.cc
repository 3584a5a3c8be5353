/*
 * Derives a head pose from two points that need not be landmarks of the face. Each model is laid
 * onto the graph by a rigid alignment, which carries its point along, and the direction from the
 * first point to the second becomes the third row of the pose matrix.
 */
#include "patch_detectors/vlf/local/TwoPointPoseEstimator.h"

#include <cmath>

#include "mathematics/egp/Alignment.h"

namespace {

constexpr char kProcess[] =
    "void vlf_TwoPointPoseEstimator::process( const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA ) const";

const ets_Float3DVec& pointOf(const ebs_ObjectRef& modelA, int32 idA, int32 numberA) {
  const auto* const model = dynamic_cast<const egp_SpatialGraph*>(modelA.ptr());
  if (!model) throw ert_Error("%s:\nmissing or incorrect graph %i", kProcess, numberA);
  const int32 index = model->nodeIndex(idA);
  if (index < 0) throw ert_Error("%s:\ngraph %i has no node of id %i", kProcess, numberA, idA);
  return model->node(index).posE;
}

}  // namespace

void vlf_TwoPointPoseEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("graph 1 =              ", graph1E);
  fieldsA("graph 2 =              ", graph2E);
  fieldsA("id 1 =                 ", id1E);
  fieldsA("id 2 =                 ", id2E);
  fieldsA("spheric z correction = ", sphericZCorrectionE);
}

void vlf_TwoPointPoseEstimator::process(const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA) const {
  // Comes first because pointOf() throws for a missing or wrong model, before the alignments use
  // it.
  const ets_Float3DVec point1 = pointOf(graph1E, id1E, 1), point2 = pointOf(graph2E, id2E, 2);
  const ets_Float3DAlt alt1 = egp_rigidAlt(graph1E.object<egp_SpatialGraph>(), graphA);
  const ets_Float3DAlt alt2 = egp_rigidAlt(graph2E.object<egp_SpatialGraph>(), graphA);
  ets_Float3DVec direction = alt2.map(point2) - alt1.map(point1);
  if (sphericZCorrectionE) {
    // The row's length is the scale of the first alignment. The points are subtracted directly, so
    // both models must share one coordinate frame.
    const double length = alt1.matE.row(0).norm() * (point2 - point1).norm();
    const double beyondXY = length * length - direction.xy().sqrNorm();
    // With a length of 5 and 3 of it in the image plane, the depth is 4. If the plane part is
    // already longer, the depth becomes 0.
    direction.z = static_cast<float>(std::sqrt(std::max(beyondXY, 0.0)));
  }
  direction.normalize();
  // The first two rows are at right angles to the direction; (0, 0, 1) gives the identity.
  outPoseMatA =
      ets_Float3DMat(direction.z, 0, -direction.x, 0, direction.z, -direction.y, direction.x, direction.y, direction.z);
}
