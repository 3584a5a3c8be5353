#include "tracking/vtr/Filter.h"

#include "mathematics/egp/Alignment.h"
#include "tracking/vde/Pose.h"
#include "tracking/vtr/Version.h"

namespace {

// A fit to flat landmarks, or of flat ones, knows nothing of one direction, which it maps to 0. This makes it the
// rotation with the same scale.
ets_Float3DMat withThirdDirection(const ets_Float3DMat& matA) {
  const ets_Double3DVec x = matA.row(0), y = matA.row(1), z = matA.row(2);
  const double sqrScale = (x.sqrNorm() + y.sqrNorm() + z.sqrNorm()) / 2;
  if (std::abs(matA.det()) > 0.1 * std::pow(sqrScale, 1.5) || !(sqrScale > 0)) return matA;
  const double factor = 1 / std::sqrt(sqrScale);
  return ets_Float3DMat::fromRows(x + factor * (y ^ z), y + factor * (z ^ x), z + factor * (x ^ y));
}

}  // namespace

void vtr_Filter::smooth(float confidenceA, double timeA, float minSimA, egp_SpatialGraph& graphA) const {
  if (confidenceA > 0) {
    egp_SpatialGraph smoothed;
    process(confidenceA, timeA, graphA, smoothed);
    if (egp_graphSim(smoothed, graphA) > minSimA) {
      graphA = smoothed;
      return;
    }
  }
  reset();
}

void vtr_PoseFilter::poseFields(ebs_Fields& fieldsA, Parameter lastA) {
  constexpr const char* kLabels[] = {
      "x filter =     ", "y filter =     ", "scale filter = ", "roll filter =  ", "pan filter =   ", "tilt filter =  "};
  fieldsA("ref graph =    ", refGraphE);
  for (int32 i = X; i <= lastA; ++i) fieldsA(kLabels[i], filtersE[i]);
  fieldsA("smoothness = ", smoothnessE);
  if (fieldsA.reading()) reset();
}

void vtr_PoseFilter::smoothness(float smoothnessA) {
  smoothnessE = smoothnessA;
  reset();
}

egp_SpatialGraph vtr_PoseFilter::reference(const char* functionA) const {
  if (!refGraphE) throw ert_Error("float %s::%s const:\nreference graph missing", classId().name(), functionA);
  egp_SpatialGraph graph = *refGraphE;
  graph.translate(-graph.center());
  return graph;
}

void vtr_PoseFilter::place(const Pose& poseA, egp_SpatialGraph& graphA) const {
  graphA.transform(ets_Float3DAlt(rotation(poseA) * std::exp(poseA[LOG_SCALE]), {poseA[X], poseA[Y], 0}));
}

float vtr_PoseFilter::process(float confidenceA, double timeStampA, const egp_SpatialGraph& inGraphA,
                              egp_SpatialGraph& outGraphA) const {
  egp_SpatialGraph graph = reference(
      "process( float confidenceA, double timeStampA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA )");
  State& state = *stateE;
  Pose pose = {};
  if (!measure(graph, inGraphA, pose)) {
    outGraphA = inGraphA;
    return confidenceA;
  }
  // A full turn more or less is the same angle: the one nearest to the last, so that none jumps from 180 to -180.
  for (const Parameter angle : {ROLL, PAN}) {
    if (state.isStarted) pose[angle] += fullTurn() * std::round((state.pose[angle] - pose[angle]) / fullTurn());
  }
  const float weight = confidenceA > 0 ? smoothnessE / confidenceA : smoothnessE;
  for (size_t i = 0; i < pose.size(); ++i) {
    if (!filtersE[i]) continue;
    if (!state.isStarted) filtersE[i]->reset();
    pose[i] = filtersE[i]->update(timeStampA, pose[i], weight);
  }
  state = {true, confidenceA, pose};
  place(pose, graph);
  outGraphA = graph;
  return confidenceA;
}

float vtr_PoseFilter::predict(double timeA, egp_SpatialGraph& outGraphA) const {
  outGraphA = reference("predict( double timeA, egp_SpatialGraph& outGraphA )");
  if (!stateE->isStarted) return 0;
  Pose pose = stateE->pose;
  for (size_t i = 0; i < pose.size(); ++i) {
    if (filtersE[i]) pose[i] = filtersE[i]->predict(timeA);
  }
  place(pose, outGraphA);
  return stateE->confidence;
}

void vtr_RigidFilter::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  vtr_version(fieldsA, staticClassId());
  poseFields(fieldsA, TILT);
}

bool vtr_RigidFilter::measure(const egp_SpatialGraph& refA, const egp_SpatialGraph& graphA, Pose& poseA) const {
  ets_Float3DAlt alt = egp_alt3D(refA, graphA, ets_RIGID);
  if (alt.matE.det() < 0) {
    // Nearly flat landmarks can look like a mirror image of the reference. Their depth is an error then.
    egp_SpatialGraph flat = graphA;
    flat.setPositions(graphA.cluster2D());
    alt = egp_alt3D(refA, flat, ets_RIGID);
  }
  const ets_Float3DMat mat = withThirdDirection(alt.matE);
  const double det = mat.det();
  if (!(det > 0)) return false;
  const ets_Float3DVec angles = vde_poseVec(mat, vde_ROLL_TILT_PAN);
  // Nearly the cube root: what models are tuned for.
  const float logScale = 0.333f * static_cast<float>(std::log(det));
  poseA = {alt.vecE.x, alt.vecE.y, logScale, angles.z, angles.y, angles.x};
  return true;
}

ets_Float3DMat vtr_RigidFilter::rotation(const Pose& poseA) const {
  return vde_poseMat({poseA[TILT], poseA[PAN], poseA[ROLL]}, vde_ROLL_TILT_PAN);
}

void vtr_RigidPlanarFilter::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  poseFields(fieldsA, ROLL);
}

bool vtr_RigidPlanarFilter::measure(const egp_SpatialGraph& refA, const egp_SpatialGraph& graphA, Pose& poseA) const {
  const ets_Float2DAlt alt = egp_alt(refA, graphA, ets_RIGID);
  const double det = alt.matE.det();
  if (!(det > 0)) return false;
  poseA = {alt.vecE.x, alt.vecE.y, static_cast<float>(std::log(det) / 2), std::atan2(alt.matE.yx, alt.matE.xx)};
  return true;
}

ets_Float3DMat vtr_RigidPlanarFilter::rotation(const Pose& poseA) const { return ets_rotationMat({0, 0, poseA[ROLL]}); }
