#include "tracking/vde/LocalPoseDetector.h"

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/Nesting.h"
#include "tracking/vde/LeftRight.h"
#include "tracking/vde/Pose.h"

void vde_LocalPoseDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("detector =             ", detectorE);
  fieldsA("node id map =          ", nodeIdMapE);
  fieldsA("enforce pan symmetry = ", enforcePanSymmetryE);
  fieldsA("tilt dev =             ", tiltDevE);
  fieldsA("pan dev =              ", panDevE);
  if (!fieldsA.reading()) return;
  if (const auto* const assoc = dynamic_cast<const ebs_IntAssoc*>(nodeIdMapE.ptr())) nodeIdMapE = idMap(*assoc);
}

ets_Float2DVec vde_LocalPoseDetector::refPose() const {
  ets_Float2DVec pose = detectorE.object<vde_LocalDetector>().refPose();
  if (enforcePanSymmetryE) pose.y = 0;
  return pose;
}

float vde_LocalPoseDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                     egp_SpatialGraph& outGraphA) const {
  const ebs_Nesting nesting(ebs_Nesting::REPETITIONS);
  const auto* const detector = dynamic_cast<const vde_LocalDetector*>(detectorE.ptr());
  if (!detector) {
    throw ert_Error("%s:\nMissing or incorrect detector object", "float vde_LocalPoseDetector::process( .... )");
  }
  const ets_Float3DVec pose = vde_poseVec(inGraphA.principalMatE, vde_ROLL_PAN_TILT);
  const ets_Float2DVec refPose = detector->refPose();
  egp_SpatialGraph best;
  float confidence = -1;
  if (std::abs(refPose.x - pose.x) <= tiltDevE) {
    if (std::abs(refPose.y - pose.y) <= panDevE) confidence = detector->process(imageA, inGraphA, best);
    if (enforcePanSymmetryE && std::abs(refPose.y + pose.y) <= panDevE) {
      egp_SpatialGraph mirrored = inGraphA;
      mirrorNodeIds(mirrored);
      const float mirroredConfidence = detector->process(imageA, mirrored, mirrored);
      mirrorNodeIds(mirrored);
      if (mirroredConfidence > confidence) {
        best = mirrored;
        confidence = mirroredConfidence;
      }
    }
  }
  if (confidence >= 0) {
    outGraphA = best;
    return confidence;
  }
  outGraphA = inGraphA;
  return 0;
}

void vde_LocalPoseDetector::mirrorNodeIds(egp_SpatialGraph& graphA) const {
  vde_mirrorLandmarks(nodeIdMapE, graphA,
                      "void vde_LocalPoseDetector::mirrorNodeIds( egp_SpatialGraph& graphA ) const");
}

ebs_IntArr vde_LocalPoseDetector::idMap(const ebs_IntAssoc& assocA) const {
  return vde_leftRightIds(assocA, "ebs_IntArr vde_LocalPoseDetector::idMap( const ebs_IntAssoc& assocA ) const",
                          "partial string '####' is used as indentifyer in node registry");
}
