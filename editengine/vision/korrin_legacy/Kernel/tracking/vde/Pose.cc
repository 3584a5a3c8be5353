#include "tracking/vde/Pose.h"

#include <numbers>

#include "mathematics/egp/Alignment.h"
#include "tracking/vde/DetInfo.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180;

[[noreturn]] void refuse(vde_EulerConvention conventionA, const char* signatureA) {
  throw ert_Error("%s:\nunhandled convention '%i'", signatureA, int32(conventionA));
}

ets_Float3DMat poseMat(const ets_Float3DVec& poseVecA, vde_EulerConvention conventionA, const char* signatureA) {
  double tilt = poseVecA.x * kDegree, pan = poseVecA.y * kDegree;
  const double roll = poseVecA.z * kDegree;
  if (std::cos(tilt) < 0.0001) tilt *= 0.9999;
  if (std::abs(std::cos(pan)) < 0.0001) pan *= std::cos(pan) < 0 ? 1.0001 : 0.9999;
  const double ca = std::cos(tilt), sa = std::sin(tilt);
  const double cb = std::cos(pan), sb = std::sin(pan);
  const double cc = std::cos(roll), sc = std::sin(roll);
  switch (conventionA) {
    case vde_ROLL_PAN_TILT:
      return ets_Float3DMat::fromRows({cb * cc, -ca * sc + sa * sb * cc, -sa * sc - ca * sb * cc},
                                      {cb * sc, ca * cc + sa * sb * sc, sa * cc - ca * sb * sc},
                                      {sb, -sa * cb, ca * cb});
    case vde_ROLL_TILT_PAN:
      return ets_Float3DMat::fromRows({cc * cb - sc * sa * sb, -sc * ca, -sc * sa * cb - cc * sb},
                                      {cc * sa * sb + sc * cb, cc * ca, cc * sa * cb - sc * sb},
                                      {ca * sb, -sa, ca * cb});
  }
  refuse(conventionA, signatureA);
}

ets_Float3DVec poseVec(const ets_Float3DMat& matA, vde_EulerConvention conventionA, const char* signatureA) {
  constexpr double kNothing = 1e-10;
  constexpr double kQuarter = std::numbers::pi / 2;
  const double x = matA[2][0], y = matA[2][1], z = matA[2][2];
  double tilt = 0, pan = 0, roll = 0;
  switch (conventionA) {
    case vde_ROLL_PAN_TILT:
      if (std::abs(z) > kNothing || y * y + z * z > kNothing) {
        // Of the two triples of angles, the one whose tilt is at most a quarter turn.
        const double side = z < -kNothing ? -1 : 1;
        tilt = std::atan2(-side * y, side * z);
        pan = std::atan2(x, side * std::hypot(y, z));
        roll = std::atan2(side * matA[1][0], side * matA[0][0]);
      } else {  // tilt and roll turn about the same axis
        pan = x > 0 ? kQuarter : -kQuarter;
        roll = std::atan2(-matA[0][1], matA[1][1]);
      }
      break;
    case vde_ROLL_TILT_PAN:
      if (std::abs(z) > kNothing || x * x + z * z > kNothing) {
        tilt = std::atan2(-y, std::hypot(x, z));
        pan = std::atan2(x, z);
        roll = std::atan2(-matA[0][1], matA[1][1]);
      } else {  // pan and roll turn about the same axis
        tilt = y < 0 ? kQuarter : -kQuarter;
        roll = std::atan2(matA[1][0], matA[0][0]);
      }
      break;
    default:
      refuse(conventionA, signatureA);
  }
  return ets_Float3DVec(ets_Double3DVec(tilt, pan, roll) * (1 / kDegree));
}

}  // namespace

ets_Float3DMat vde_poseMat(const ets_Float3DVec& poseVecA, vde_EulerConvention conventionA) {
  return poseMat(poseVecA, conventionA,
                 "ets_Float3DMat vde_poseMat( const ets_Float3DVec& poseVecA, vde_EulerConvention conventionA )");
}

ets_Float3DVec vde_poseVec(const ets_Float3DMat& poseMatA, vde_EulerConvention conventionA) {
  return poseVec(poseMatA, conventionA,
                 "ets_Float3DVec vde_poseVec( const ets_Float3DMat& poseMatA, vde_EulerConvention conventionA )");
}

ets_Float3DMat vde_rigidMat(const ets_FloatVec& rigidVecA, vde_EulerConvention conventionA) {
  constexpr char kSignature[] =
      "ets_Float3DMat vde_rigidMat( const ets_FloatVec& rigidVecA, vde_EulerConvention conventionA )";
  if (rigidVecA.size() < 4) throw ert_Error("%s:\nrigidVecA.size() < 4", kSignature);
  return poseMat({rigidVecA[0], rigidVecA[1], rigidVecA[2]}, conventionA, kSignature) * rigidVecA[3];
}

ets_FloatVec vde_rigidVec(const ets_Float3DMat& rigidMatA, vde_EulerConvention conventionA) {
  const ets_Float3DVec pose =
      poseVec(rigidMatA, conventionA,
              "ets_FloatVec vde_rigidVec( const ets_Float3DMat& rigidMatA, vde_EulerConvention conventionA )");
  return {pose.x, pose.y, pose.z, static_cast<float>(std::cbrt(rigidMatA.det()))};
}

void vde_mirrorPose(ets_Float3DMat& poseMatA, vde_EulerConvention conventionA) {
  ets_Float3DVec pose = vde_poseVec(poseMatA, conventionA);
  pose.y = -pose.y;
  poseMatA = vde_poseMat(pose, conventionA);
}

void vde_placeGraph(const vde_DetInfo& infoA, int32 widthA, int32 heightA, egp_SpatialGraph& graphA) {
  const ets_Float3DMat pose = vde_poseMat({infoA.tiltE, infoA.panE, infoA.rollE}, vde_ROLL_PAN_TILT);
  graphA.transform(pose, ets_Float3DVec(widthA * 0.5f, heightA * 0.5f, 0));
  graphA.scale(infoA.ulsE.z, {});
  graphA.translate(ets_Float3DVec(infoA.ulsE.x, infoA.ulsE.y, 0));
  graphA.principalMatE = pose;
}

void vde_placePosedGraph(const vde_DetInfo& infoA, int32 widthA, int32 heightA, egp_SpatialGraph& graphA) {
  graphA.scale(infoA.ulsE.z, {});
  graphA.translate(infoA.ulsE.xy());
  const ets_Float3DVec center = vde_DetInfo::center(infoA.ulsE, widthA, heightA);
  graphA.rotateXY(infoA.rollE * kDegree, ets_Float3DVec(center.xy()));
}

void vde_LinearPoseEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ref graph = ", refGraphE);
}

void vde_LinearPoseEstimator::process(const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA) const {
  if (!refGraphE) {
    throw ert_Error(
        "%s:\nref graph missing",
        "void vde_LinearPoseEstimator::process( const egp_SpatialGraph& graphA, ets_Float3DMat& outPoseMatA ) const");
  }
  outPoseMatA = egp_rigidAlt(refGraphE.object<egp_SpatialGraph>(), graphA).matE;
  outPoseMatA.normalizeScale();
}
