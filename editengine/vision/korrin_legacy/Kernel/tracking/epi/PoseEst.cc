#include "tracking/epi/PoseEst.h"

#include <limits>
#include <numbers>

namespace {

// A landmark in the model and in the image.
struct Match {
  ets_Float3DVec model, found;
  bool isSelected = false;  // for triangles
  bool isJudge = false;
};

struct Angles {
  double z = 0, y = 0, x = 0;
};

// Of the rotation in a matrix that turns about x, then y, then z.
Angles anglesOf(ets_Float3DMat matA) {
  matA.normalizeColumns();
  const auto& m = matA;
  if (std::abs(m[2][1]) < 1e-20 && std::abs(m[2][2]) < 1e-20) {
    // The axes of x and z are one: z stays 0.
    return m[2][0] > 0 ? Angles{0, -std::numbers::pi / 2, std::atan2(-m[0][1], m[1][1])}
                       : Angles{0, std::numbers::pi / 2, std::atan2(m[0][1], m[1][1])};
  }
  return {std::atan2(m[1][0], m[0][0]), std::atan2(-m[2][0], std::hypot(m[1][0], m[0][0])),
          std::atan2(m[2][1], m[2][2])};
}

// Collects the poses of all triangles.
class Poses {
 public:
  explicit Poses(float maxDeviationA) : maxDeviationE(maxDeviationA) {}

  void add(const ets_Float3DMat& poseA, double deviationA) {
    if (maxDeviationE <= 0) {
      if (!(deviationA < bestDeviationE)) return;
      bestDeviationE = deviationA;
      bestE = poseA;
    } else if (deviationA <= maxDeviationE) {
      Angles angles = anglesOf(poseA);
      if (weightE == 0) firstE = angles;
      const double weight = (maxDeviationE - deviationA) * (maxDeviationE - deviationA);
      weightE += weight;
      sumE.z += weight * near(angles.z, firstE.z);
      sumE.y += weight * angles.y;
      sumE.x += weight * near(angles.x, firstE.x);
      scaleE += weight * std::cbrt(poseA.det());
    }
  }

  // False when there is none.
  bool result(ets_Float3DMat& poseA) const {
    if (maxDeviationE <= 0) {
      poseA = bestE;
      return bestDeviationE < std::numeric_limits<double>::max();
    }
    if (!(weightE > 0)) return false;
    const auto mean = [this](double sumA) { return static_cast<float>(sumA / weightE); };
    poseA = ets_rotationMat({0, 0, mean(sumE.z)}) * ets_rotationMat({0, mean(sumE.y), 0}) *
            ets_rotationMat({mean(sumE.x), 0, 0}) * mean(scaleE);
    return true;
  }

 private:
  // The same angle, at most half a turn from the other, so that the mean of 179 and -179 degrees is not 0.
  static double near(double angleA, double otherA) {
    constexpr double kTurn = 2 * std::numbers::pi;
    return angleA + kTurn * std::round((otherA - angleA) / kTurn);
  }

  double maxDeviationE;
  double bestDeviationE = std::numeric_limits<double>::max();
  ets_Float3DMat bestE;
  double weightE = 0, scaleE = 0;
  Angles firstE, sumE;
};

// How far, on average, the landmarks lie from where the pose, fixed at one of them, puts them.
double deviation(const ets_Float3DMat& poseA, const Match& fixedA, const std::vector<Match>& matchesA) {
  double sum = 0;
  int32 count = 0;
  for (const Match& match : matchesA) {
    if (!match.isJudge) continue;
    const ets_Float3DVec predicted = fixedA.found + poseA.map(match.model - fixedA.model);
    sum += (predicted.xy() - match.found.xy()).sqrNorm();
    ++count;
  }
  return count > 0 ? std::sqrt(sum / count) : std::numeric_limits<float>::max();
}

// The two poses in which the picture of the triangle is the one that was found. They are mirror images in depth.
void addPoses(const Match& aA, const Match& bA, const Match& cA, const std::vector<Match>& matchesA, Poses& posesA) {
  ege_LinearFit fit(ets_Float3DVecArr{aA.model, bA.model, cA.model}, ets_Float3DVecArr{aA.found, bA.found, cA.found});
  if (fit.rankE < 2) {
    throw ert_Error(
        "epi_PosEstCnv::computeFrontalMatrix( ets_Float3DMat&, const ets_Float3DVec&, const ets_Float3DVec& ): cannot "
        "compute transformation into image plane because vectors are colinear");
  }
  fit.completePicture();
  ets_Double3DVec x = fit.matE.row(0), y = fit.matE.row(1);
  const double scale = std::sqrt((x.sqrNorm() + y.sqrNorm()) / 2);
  if (!(scale > 0)) return;  // found in one place
  for (int32 side = 0; side < 2; ++side) {
    const ets_Float3DMat pose = ets_Float3DMat::fromRows(x, y, (x ^ y) * (1 / scale));
    posesA.add(pose, deviation(pose, aA, matchesA));
    x -= 2 * (x * fit.normalE) * fit.normalE;
    y -= 2 * (y * fit.normalE) * fit.normalE;
  }
}

}  // namespace

void epi_PoseEst::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(202, staticClassId());
  fieldsA("in graph id =                    ", inGraphIdE);
  fieldsA("out graph id =                   ", outGraphIdE);
  fieldsA("select group mask =              ", selectGroupMaskE);
  fieldsA("evaluation group mask =          ", evaluationGroupMaskE);
  fieldsA("pose estimation mode =           ", poseEstimationModeE);
  if (fieldsA.reading() && fieldsA.version() < 201) {
    fieldsA.text("reference graph");
    ebs_readFileRefOld(fieldsA.in(), referenceGraphE);
  } else {
    fieldsA("reference graph                  ", referenceGraphE);
  }
  fieldsA("triangle arr =                   ", triangleArrE);
  if (fieldsA.reading() && fieldsA.version() < 202) {
    float threshold = 0;  // without effect today
    fieldsA("trafo threshold =", threshold);
  }
  fieldsA("maximal average node deviation = ", maximalAverageNodeDeviationE);
  endComment(fieldsA, staticClassId());
}

void epi_PoseEst::init() const {
  if (!referenceGraphE.isAccessible()) {
    throw ert_Error("void epi_PoseEst::collectivate(): file '%s' not accessible", referenceGraphE.fileName().c_str());
  }
  referenceGraphE.init();
}

void epi_PoseEst::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  epi_require(carrier, inGraphIdE, "void epi_PoseEst::inProcess() const: input graph");
  const auto* const found = dynamic_cast<const egp_SpatialGraph*>(&carrier.graph(inGraphIdE));
  if (!found) {
    throw ert_Error("void epi_PoseEst::inProcess() const: cannot determine node positions from input RAW graph");
  }
  if (outGraphIdE != inGraphIdE && outGraphIdE != epi_MAIN_SPATIAL_GRAPH) {
    throw ert_Error("void epi_PoseEst::inProcess() const: cannot write result to graph object of type '%s'",
                    epi_name(outGraphIdE));
  }
  if (!referenceGraphE.isAccessible() || !referenceGraphE.ptr()) {
    throw ert_Error("void epi_PoseEst::inProcess() const: no reference graph specified, or file '%s' not accessible",
                    referenceGraphE.fileName().c_str());
  }
  const auto* const model = dynamic_cast<const egp_SpatialGraph*>(referenceGraphE.ptr().ptr());
  if (!model) {
    throw ert_Error(
        "void epi_PoseEst::inProcess() const: reference graph is RawGraph, cannot compute node transformation");
  }
  if (poseEstimationModeE != epi_LINEAR_RANSAC) {
    throw ert_Error("void epi_PoseEst::inProcess() const: cannot process pose estimation mode '%s'",
                    epi_name(poseEstimationModeE));
  }
  if (triangleArrE.size() == 0) {
    throw ert_Error(
        "void epi_PoseEst::linearRansacInit() const: cannot apply RANSAC algorithm because triangle array is empty");
  }

  std::vector<Match> matches(model->nodeCount());
  ets_Float3DVecArr modelPositions, foundPositions;
  for (int32 i = 0; i < model->nodeCount(); ++i) {
    const int32 index = found->nodeIndex(model->node(i).idE);
    if (index < 0) continue;
    const egp_SpatialNode& node = found->node(index);
    const bool isSelected = node.isIn(selectGroupMaskE);
    const ets_Float3DVec position(node.posE.xy());
    matches[i] = {model->node(i).posE, position, isSelected, isSelected && node.isIn(evaluationGroupMaskE)};
    modelPositions.append(model->node(i).posE);
    foundPositions.append(position);
  }
  Poses poses(maximalAverageNodeDeviationE);
  for (const ets_Int3DVec& triangle : triangleArrE) {
    for (const int32 index : {triangle.x, triangle.y, triangle.z}) {
      if (index < 0 || index >= model->nodeCount()) {
        throw ert_Error("void epi_PoseEst::inProcess() const: triangle of node %i, but the reference graph has %i",
                        index, model->nodeCount());
      }
    }
    const Match &a = matches[triangle.x], &b = matches[triangle.y], &c = matches[triangle.z];
    if (a.isSelected && b.isSelected && c.isSelected) addPoses(a, b, c, matches, poses);
  }

  const auto graph = ert_make<egp_SpatialGraph>(*found);
  if (!poses.result(graph->principalMatE)) {
    graph->principalMatE = egp_transformMat(modelPositions, foundPositions, true);
  }
  carrier.set(outGraphIdE).share(graph);
  if (graphicsPtr()) graph->paintAxes(*graphicsPtr());
}
