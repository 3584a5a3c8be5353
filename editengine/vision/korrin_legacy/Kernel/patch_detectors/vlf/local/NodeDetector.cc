#include "patch_detectors/vlf/local/NodeDetector.h"

#include <cmath>
#include <numbers>

#include "foundation/ebs/Limits.h"
#include "mathematics/egp/Alignment.h"
#include "mathematics/egp/SpatialMap.h"
#include "tracking/vde/Pose.h"

namespace {

// By how many degrees the landmarks of a face, perhaps a mirrored one, are turned in the image.
float rollOf(const egp_SpatialGraph& graphA, const egp_SpatialGraph& refGraphA) {
  const ets_Float2DMat mat = egp_alt(refGraphA, graphA, ets_RIGID_MIRROR).matE;
  return std::atan2(-mat.xy, mat.yy) * 180 / std::numbers::pi_v<float>;
}

}  // namespace

float vlf_NodeDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                egp_SpatialGraph& outGraphA) const {
  const ebs_String signature = ebs_String::fromFormat(
      "float %s::process( const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) "
      "const",
      classId().name());
  Scan scan = predict(byteImage(imageA), inGraphA, signature.c_str());
  for (int32 node = 0; node < scanNodesE.size(); ++node) scanNode(scan, node);
  if (outlierDistanceE > 0) {
    for (const int32 node : scan.search.outliers(outlierDistanceE)) scan.search.isFoundE[node] = false;
  }
  const float confidence = rate(scan);
  *confidencesE = scan.confidences;

  egp_SpatialGraph graph = scan.search.landmarks(scan.confidences, resetUndetectedPositionsE);
  // The next detector, and trackers in the next picture, look for a face that is turned so.
  ets_Float3DVec pose = this->pose();
  pose.z += rollOf(graph, refGraphE.object<egp_SpatialGraph>());
  if (keepInputNodesE) vde_addMissingNodes(inGraphA, graph);
  if (shapeMapE) {
    const auto* const shapeMap = dynamic_cast<const egp_SpatialMap*>(shapeMapE.ptr());
    if (!shapeMap) {
      throw ert_Error("%s:\nwrong shape map attached (%s)", signature.c_str(), shapeMapE->classId().name());
    }
    graph = shapeMap->map(graph);
  }
  graph.principalMatE = vde_poseMat(pose, vde_ROLL_PAN_TILT);
  outGraphA = graph;
  return confidence;
}

vlf_NodeDetector::Scan vlf_NodeDetector::predict(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                                                 const char* signatureA) const {
  const vlf_PatchSize patch = patchSize();
  const auto isSize = [](int32 widthA, int32 heightA) {
    return widthA >= 0 && widthA <= ebs_MAX_STEPS && heightA >= 0 && heightA <= ebs_MAX_STEPS;
  };
  if (!isSize(scanWidthE, scanHeightE) || !isSize(patch.widthE, patch.heightE)) {
    throw ert_Error("%s:\ninvalid scan size (%i x %i) or patch size (%i x %i)", signatureA, scanWidthE, scanHeightE,
                    patch.widthE, patch.heightE);
  }
  const ets_Float2DVec margin(1 + (patch.widthE + scanWidthE) * 0.5f, 1 + (patch.heightE + scanHeightE) * 0.5f);
  Scan scan{{refGraphE.object<egp_SpatialGraph>(), inGraphA, scanNodesE, margin}, {}, ebs_FloatArr(scanNodesE.size())};
  scan.search.makePicture(imageA, warpScaleThrE, interpolatedWarpingE, scan.picture.pixelsE);
  scan.picture.prepare(patch);
  return scan;
}

ets_IntRect vlf_NodeDetector::searchRegion(const Scan& scanA, int32 nodeA) const {
  const vlf_PatchSize patch = patchSize();
  const ets_Float2DVec& center = scanA.search.predictedE[nodeA];
  const int32 left = ebs_round(center.x - (patch.widthE + scanWidthE) * 0.5f);
  const int32 top = ebs_round(center.y - (patch.heightE + scanHeightE) * 0.5f);
  return {std::max(left, 0), std::max(top, 0),
          std::min(left + scanWidthE, scanA.picture.pixelsE.width() - patch.widthE),
          std::min(top + scanHeightE, scanA.picture.pixelsE.height() - patch.heightE)};
}
