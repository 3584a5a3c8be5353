#include "network_detectors/vtp/TopologyFit.h"

#include "foundation/ebs/Limits.h"
#include "mathematics/egp/Alignment.h"
#include "network_detectors/vtp/Moments.h"

namespace {

void checkIds(const vtp_Topology& topologyA, const vtp_Detection& detectionA, const char* signatureA) {
  if (!topologyA.idArrE.isEqual(detectionA.idArrE)) throw ert_Error("%s:\nid arrays do not match", signatureA);
  if (topologyA.size() == 0) throw ert_Error("%s:\nid array is empty", signatureA);
}

// The solution of the equations in which all pairs of landmarks are equally firm in all directions, in two parts: what
// the observations contribute, and what the mean shape does. A turned shape turns its part alone.
struct IsotropicSolution {
  IsotropicSolution(const vtp_Topology& topologyA, const vtp_Detection& detectionA) {
    ets_FloatMat mat = topologyA.isotropicMatrix();
    detectionA.addTraceDiagonal(mat);
    if (detectionA.detections() == 0) mat[0][0] += 1;
    mat.invert(&exists);
    if (!exists) return;
    ets_FloatVec x, y, z;
    detectionA.weightedPositions(x, y);
    seenX = mat * x;
    seenY = mat * y;
    topologyA.isotropicRhs(x, y, z);
    shapeX = mat * x;
    shapeY = mat * y;
    shapeZ = mat * z;
  }

  bool exists = false;
  ets_FloatVec seenX, seenY;
  ets_FloatVec shapeX, shapeY, shapeZ;
};

// A direction in a plane as its cosine and sine.
struct Direction {
  Direction() = default;
  Direction(float xA, float yA) {
    length = static_cast<float>(std::sqrt(double(xA * xA + yA * yA)));
    factor = length > 1e-8f ? 1 / length : 1;
    cosine = xA * factor;
    sine = yA * factor;
  }

  float cosine = 1;
  float sine = 0;
  float length = 1;
  float factor = 1;  // what made the length 1
};

// The search for the pose. With the solution above and a pose R, a landmark lies at x = seenX + R[0] * shape and
// y = seenY + R[1] * shape; it should lie where it was observed. Here d is seen - observed, M is shape, and the sums go
// over all landmarks with their weights. Of several observations of a landmark only the mean counts: how far they
// scatter says nothing of the pose, but would pass for a shape that is too small.
//
// The unknowns are not the elements of R but, in turns: an image-plane similarity (u0, u1) of the data together with
// the direction (u2, u3) of a turn of the shape, first about the vertical and then about the horizontal axis. This
// keeps all equations linear and the result a rotation.
//
// Few landmarks, or flat shapes, leave open how the shape is turned. So each step also asks, very softly, not to turn
// it. At the end of the search that changes nothing: there the shape is turned already.
class RigidSearch {
 public:
  RigidSearch(const IsotropicSolution& solutionA, const vtp_Detection& detectionA) {
    std::vector<vtp_Moments> moments(detectionA.idArrE.size());
    detectionA.forEach([&](int32 k, const vtp_Detection::Observation& o) { moments[k].add(o.weight(), o.x, o.y); });
    for (int32 k = 0; k < detectionA.idArrE.size(); ++k) {
      if (moments[k].weight == 0) continue;
      const float weight = static_cast<float>(moments[k].weight);
      const ets_Double2DVec mean = moments[k].mean();
      const float dx = static_cast<float>(solutionA.seenX[k] - mean.x);
      const float dy = static_cast<float>(solutionA.seenY[k] - mean.y);
      const ets_Float3DVec m(solutionA.shapeX[k], solutionA.shapeY[k], solutionA.shapeZ[k]);
      ddE += weight * (dx * dx + dy * dy);
      dxE += m * (weight * dx);
      dyE += m * (weight * dy);
      mmE += ets_Float3DMat(m.x * m.x, m.x * m.y, m.x * m.z, m.y * m.x, m.y * m.y, m.y * m.z, m.z * m.x, m.z * m.y,
                            m.z * m.z) *
             weight;
    }
  }

  // Turns and scales the shape so that it fits better; false when there is no solution.
  bool improve(ets_Float3DMat& rigidA) {
    if (!solveForPan()) return false;
    const Direction pan(solutionE[2], solutionE[3]);
    Direction tilt;
    float scale = pan.length;
    if (std::fabs(pan.cosine) > 0.1f) {
      if (!solveForTilt(pan)) return false;
      tilt = Direction(solutionE[2], solutionE[3]);
      scale = tilt.length;
    }
    const Direction roll(solutionE[0], solutionE[1]);
    const float cf = pan.cosine, sf = pan.sine, ct = tilt.cosine, st = tilt.sine, c0 = roll.cosine, s0 = roll.sine;
    turn(ets_Float3DMat(c0 * cf, c0 * sf * st - s0 * ct, -c0 * sf * ct - s0 * st,  //
                        s0 * cf, c0 * ct + s0 * sf * st, c0 * st - s0 * sf * ct,   //
                        sf, -cf * st, cf * ct) *
             (scale * roll.factor),
         rigidA);
    return true;
  }

  // What the last equations leave over.
  float residual() const {
    const ets_FloatVec product = matE * solutionE;
    double sum = constantE;
    for (int32 i = 0; i < 4; ++i) sum += solutionE[i] * (product[i] - 2 * rhsE[i]);
    return static_cast<float>(sum);
  }

 private:
  // Least squares of ( u0 dx + u1 dy + u2 Mx - u3 Mz, u0 dy - u1 dx + My ).
  bool solveForPan() {
    const ets_Float3DVec &a = dxE, &b = dyE;
    const ets_Float3DMat& g = mmE;
    return solve(a.x, -a.z, b.x, -b.z, g[0][0], -g[0][2], g[2][2], {-b.y, a.y, 0, 0});
  }

  // The same of ( u0 dx + u1 dy + c Mx + t ( u3 My - u2 Mz ), u0 dy - u1 dx + u2 My + u3 Mz ), where c and t are cosine
  // and sine of the pan.
  bool solveForTilt(const Direction& panA) {
    const ets_Float3DVec &a = dxE, &b = dyE;
    const ets_Float3DMat& g = mmE;
    const float c = panA.cosine, t = panA.sine;
    constantE = c * c * g[0][0];
    return solve(b.y - t * a.z, b.z + t * a.y, -a.y - t * b.z, t * b.y - a.z, g[1][1] + t * t * g[2][2],
                 g[1][2] - t * t * g[1][2], g[2][2] + t * t * g[1][1],
                 {-c * a.x, -c * b.x, c * t * g[0][2], -c * t * g[0][1]});
  }

  // The matrix is symmetric, and u0 and u1 have the same part in all equations.
  bool solve(float m02, float m03, float m12, float m13, float m22, float m23, float m33, const ets_FloatVec& rhsA) {
    matE[0] = {ddE, 0, m02, m03};
    matE[1] = {0, ddE, m12, m13};
    matE[2] = {m02, m12, m22, m23};
    matE[3] = {m03, m13, m23, m33};
    rhsE = rhsA;
    const float softness = 1e-3f * (mmE[0][0] + mmE[1][1] + mmE[2][2]);
    matE[2][2] += softness;
    matE[3][3] += softness;
    rhsE[2] += softness;
    bool success = true;
    solutionE = matE.solve(rhsE, &success);
    return success;
  }

  void turn(const ets_Float3DMat& matA, ets_Float3DMat& rigidA) {
    rigidA = matA * rigidA;
    dxE = matA.map(dxE);
    dyE = matA.map(dyE);
    mmE = matA * mmE * matA.transposed();
  }

  float ddE = 0;            // the sum of d * d
  ets_Float3DVec dxE, dyE;  // of dx * M and dy * M
  ets_Float3DMat mmE;       // of M * M
  ets_FloatMat matE{4, 4};  // the last equations,
  ets_FloatVec rhsE;        // their right side
  ets_FloatVec solutionE;   // and their solution
  float constantE = 0;
};

}  // namespace

void vtp_TopologyFit::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("topology =         ", topologyE);
    fieldsA("default std dev =  ", defaultStdDevE);
    fieldsA("rigid iterations = ", rigidIterationsE);
    fieldsA("isotropic fit =    ", isotropicFitE);
  });
  if (fieldsA.reading() && rigidIterationsE > ebs_MAX_STEPS)
    fieldsA.error("%i rigid iterations are too many", rigidIterationsE);
}

float vtp_TopologyFit::fit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, int32 iterationsA,
                           ets_Float3DMat& rigidA) {
  checkIds(topologyA, detectionA,
           "float vtp_TopologyFit::fit( const vtp_Topology& topologyA, const vtp_Detection& detectionA, int32 "
           "iterationsA, ets_Float3DMat& rigidA )");
  rigidA = ets_Float3DMat::identity();
  const IsotropicSolution solution(topologyA, detectionA);
  if (!solution.exists || iterationsA <= 0) return kNoFit;
  RigidSearch search(solution, detectionA);
  for (int32 i = 0; i < iterationsA; ++i) {
    if (!search.improve(rigidA)) return kNoFit;
  }
  return search.residual();
}

float vtp_TopologyFit::fit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA) {
  checkIds(
      topologyA, detectionA,
      "float vtp_TopologyFit::fit( const vtp_Topology& topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA )");
  ets_FloatMat mat = topologyA.systemMatrix();
  ets_FloatVec rhs = topologyA.systemRhs();
  detectionA.addNormalMatrix(mat);
  detectionA.addNormalVector(rhs);
  // An image does not tell the depth of the face, and no observations nothing of its place: there the first landmark
  // is held at 0.
  if (detectionA.detections() == 0) {
    mat[0][0] += 1;
    mat[1][1] += 1;
  }
  mat[2][2] += 1;
  bool success = true;
  pA = mat.solve(rhs, &success);
  return success ? topologyA.error(pA) : kNoFit;
}

float vtp_TopologyFit::isotropicFit(const vtp_Topology& topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA) {
  checkIds(topologyA, detectionA,
           "float vtp_TopologyFit::isotropicFit( const vtp_Topology& topologyA, const vtp_Detection& detectionA, "
           "ets_FloatVec& pA )");
  const IsotropicSolution solution(topologyA, detectionA);
  if (!solution.exists) return kNoFit;
  pA.size(3 * topologyA.size());
  for (int32 i = 0; i < topologyA.size(); ++i) {
    pA[3 * i] = solution.seenX[i] + solution.shapeX[i];
    pA[3 * i + 1] = solution.seenY[i] + solution.shapeY[i];
    pA[3 * i + 2] = solution.shapeZ[i];
  }
  return topologyA.error(pA);
}

ets_Float3DMat vtp_TopologyFit::rigidMat(const vtp_Detection& detectionA) const {
  if (!topologyE) {
    throw ert_Error("%s:\ninvalid topology",
                    "ets_Float3DMat vtp_TopologyFit::rigidMat( const vtp_Detection& detectionA ) const");
  }
  ets_Float3DMat rigid;
  fit(*topologyE, detectionA, rigidIterationsE, rigid);
  return rigid;
}

ets_Float3DMat vtp_TopologyFit::rigidMat(const egp_SpatialGraph& graphA) const {
  if (!topologyE) {
    throw ert_Error("%s:\ninvalid topology",
                    "ets_Float3DMat vtp_TopologyFit::rigidMat( const egp_SpatialGraph& graphA ) const");
  }
  vtp_Detection detection;
  detection.init(topologyE->idArrE, graphA, defaultStdDevE);
  return rigidMat(detection);
}

void vtp_TopologyFit::process(const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA) const {
  outPoseMatA = rigidMat(graphA);
  const double det = outPoseMatA.det();
  if (det > 0) outPoseMatA *= static_cast<float>(std::pow(det, -0.333333f));
}

float vtp_TopologyFit::fitGraph(const vtp_Detection& detectionA, ets_Float3DMat& poseA,
                                egp_SpatialGraph& graphA) const {
  vtp_Topology topology = *topologyE;
  ets_Float3DMat pose;
  const float poseResidual = fit(topology, detectionA, rigidIterationsE, pose);
  if (!isGood(poseResidual)) return poseResidual;
  topology.transform(pose);
  ets_FloatVec positions;
  const float error =
      isotropicFitE ? isotropicFit(topology, detectionA, positions) : fit(topology, detectionA, positions);
  if (isGood(error)) {
    poseA = pose;
    graphA = topology.toGraph(positions);
  }
  return error;
}

void vtp_TopologyFit::setTopology(const vtp_Topology& topologyA, const egp_SpatialGraph& graphA) {
  const double scale = egp_rigidAlt(topologyA.meanGraph(), graphA).matE.row(0).norm();
  topologyE = topologyA;
  topologyE->transform(ets_Float3DMat::identity() * static_cast<float>(scale));
}
