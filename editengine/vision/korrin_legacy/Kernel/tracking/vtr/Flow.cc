#include "tracking/vtr/Flow.h"

#include "foundation/ebs/Limits.h"
#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "tracking/vde/Pose.h"
#include "tracking/vtr/Version.h"

namespace {

const eim_ByteImage& luminance(const eim_Image& imageA, const char* signatureA) {
  if (const auto* const bytes = dynamic_cast<const eim_ByteImage*>(&imageA)) return *bytes;
  if (const auto* const color = dynamic_cast<const eim_SegmLCByteImage*>(&imageA)) return color->yImage();
  throw ert_Error("%s:\neim_ByteImage or eim_SegmLCByteImage required", signatureA);
}

}  // namespace

void vtr_GaborFlow::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  vtr_version(fieldsA, staticClassId());
  fieldsA("gabor param =     ", gaborParamE);
  fieldsA("ref graph =       ", refGraphE);
  if (fieldsA.version() == 100) {
    float distance = 0;
    fieldsA("ref distance =    ", distance);
    refDistanceE.set(0, 1, distance);
  } else {
    fieldsA("ref distance =    ", refDistanceE);
  }
  fieldsA("work width =      ", workWidthE);
  fieldsA("y offs =          ", yOffsE);
  fieldsA("init cluster =    ", initClusterE);
  fieldsA("disp iterations = ", dispIterationsE);
  fieldsA("sim thr =         ", simThrE);
  fieldsA("conf offset =     ", confOffsetE);
  fieldsA("track type =      ", trackTypeE, 101);
  if (fieldsA.writing()) return;
  stateE.reset();
  // Each wavelet can become a picture of this width.
  const int32 wavelets = gaborParamE.size(), points = initClusterE.size();
  if (workWidthE < 0 || double(workWidthE) * workWidthE * std::max(wavelets, 1) > ebs_MAX_PIXELS / 4) {
    fieldsA.error("work width %i is out of range for %i wavelets", workWidthE, wavelets);
  }
  if (int64(std::max(dispIterationsE, 1)) * points > 10 * ebs_MAX_STEPS) {
    fieldsA.error("%i disp iterations of %i points are too many", dispIterationsE, points);
  }
}

void vtr_GaborFlow::init(const eim_Image& imageA, const egp_SpatialGraph& inGraphA) const {
  constexpr char kSignature[] =
      "void vtr_GaborFlow::init( const eim_Image& imageA, const egp_SpatialGraph& inGraphA ) const";
  const eim_ByteImage& image = luminance(imageA, kSignature);
  // The reference as it lies in the work image when it takes the pose of the face.
  egp_SpatialGraph target = *refGraphE;
  const ets_Float3DVec pose = vde_poseVec(inGraphA.principalMatE, vde_ROLL_TILT_PAN);
  target.transform(vde_poseMat(pose, vde_ROLL_TILT_PAN) * refDistanceE.scaleOf(*refGraphE, kSignature),
                   target.center());
  const int32 middle = workWidthE / 2;
  target.translate(ets_Float3DVec(middle, float(yOffsE) + middle, 0) - target.center());

  State& state = *stateE;
  state.initGraph = inGraphA;
  state.initAlt = state.alt = egp_alt(inGraphA, target, ets_RIGID_MIRROR);
  showFace(image);
  state.points = initClusterE;
  state.cueImage.extractCues(state.points, state.initJets);
  state.jets = state.initJets;
}

void vtr_GaborFlow::showFace(const eim_ByteImage& imageA) const {
  State& state = *stateE;
  eim_filterWarp(state.workImage, imageA, state.alt, workWidthE, workWidthE, state.warpBuffer, 2, true);
  state.cueImage.setImage(state.workImage, gaborParamE);
}

float vtr_GaborFlow::process(const eim_Image& imageA, egp_SpatialGraph& outGraphA) const {
  const eim_ByteImage& image =
      luminance(imageA, "float vtr_GaborFlow::process( const eim_Image& imageA, egp_SpatialGraph& outGraphA ) const");
  State& state = *stateE;
  if (state.points.size() == 0) return 0;
  showFace(image);
  movePoints();
  const float similarity = updateJets();

  const ets_Float2DAlt back = state.points.alt(initClusterE, trackTypeE);
  state.alt = back * state.alt;
  state.points.transform(back);

  const ets_Float2DAlt motion = state.alt.inverse() * state.initAlt;
  ets_Float3DAlt motion3D(motion);
  motion3D.matE[2][2] = std::sqrt(std::max(motion.matE.det(), 0.0));
  outGraphA = state.initGraph;
  outGraphA.transform(motion3D);
  return similarity + confOffsetE;
}

// Each point goes where the image shows what it last showed. Points that are not found move with the others.
void vtr_GaborFlow::movePoints() const {
  State& state = *stateE;
  ege_Cluster2D from, to;
  ebs_IntArr lost;
  for (int32 i = 0; i < state.points.size(); ++i) {
    const egc_APhCue& jet = state.jets.cue(i);
    ets_Float2DVec point = state.points[i];
    float similarity = 0;
    for (int32 k = 0; k < dispIterationsE; ++k) {
      ets_Float2DVec displacement;
      similarity = jet.disp(state.cueImage.cue(point.x, point.y, i), displacement);
      point += displacement;
    }
    // Where the image shows next to nothing, the displacement can be anything.
    if (similarity >= simThrE && (point - state.points[i]).norm() < workWidthE) {
      from.append(state.points[i]);
      to.append(point);
      state.points[i] = point;
    } else {
      lost.append(i);
    }
  }
  if (from.size() < 3) return;
  const ets_Float2DAlt motion = from.alt(to, ets_RIGID);
  for (const int32 i : lost) state.points[i] = motion.map(state.points[i]);
}

float vtr_GaborFlow::updateJets() const {
  State& state = *stateE;
  float sum = 0;
  for (int32 i = 0; i < state.points.size(); ++i) {
    const egc_APhCue& jet = state.cueImage.cue(state.points[i].x, state.points[i].y, i);
    ets_Float2DVec displacement;
    sum += state.initJets.cue(i).disp(jet, displacement);
    state.jets.cue(i, jet);
  }
  return sum / state.points.size();
}

float vtr_plainSim(const egp_SpatialGraph& g1A, const egp_SpatialGraph& g2A) {
  if (g1A.nodeCount() != g2A.nodeCount()) {
    throw ert_Error("%s:\ngraphs differ in size",
                    "float vtr_plainSim( const egp_SpatialGraph& g1A, const egp_SpatialGraph& g2A )");
  }
  return egp_clusterSim(g1A.cluster2D(), g2A.cluster2D());
}
