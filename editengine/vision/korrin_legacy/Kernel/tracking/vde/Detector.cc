#include "tracking/vde/Detector.h"

#include "tracking/vde/Pose.h"

const egp_SpatialGraph& vde_Detector::refGraph() const {
  throw ert_Error("%s:\nfunction is not implemented in %s", "const egp_SpatialGraph& vde_Detector::refGraph() const",
                  classId().name());
}

void vde_Detector::createHeatMap(const eim_Image&, eim_Image&) const {
  throw ert_Error("%s:\nFunction is not available in %s",
                  "void vde_Detector::createHeatMap( const eim_Image& inImageA, eim_Image& outImageA ) const",
                  classId().name());
}

const eim_ByteImage& vde_Detector::byteImage(const eim_Image& imageA) const {
  if (const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA)) return *image;
  throw ert_Error(
      "%s:\n%s is not handled in %s",
      "int32 process( const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA ) const",
      imageA.classId().name(), classId().name());
}

float vde_Detector::refDistance(const egp_SpatialGraph& graphA, int32 id1A, int32 id2A, const char* signatureA) {
  const float distance = graphA.nodeDistance(id1A, id2A);
  if (distance > 0) return distance;
  throw ert_Error("%s:\nCould not determine reference distance in reference graph", signatureA);
}

bool vde_Detector::graph(const vde_DetInfo& infoA, egp_SpatialGraph& graphA) const {
  float confidence = infoA.actE;
  return landmarks(infoA, nullptr, graphA, confidence);
}

bool vde_Detector::graph(const vde_DetInfo& infoA, const eim_Image& imageA, egp_SpatialGraph& graphA,
                         float* confA) const {
  float confidence = infoA.actE;
  if (!landmarks(infoA, &imageA, graphA, confidence)) return false;
  if (confA) *confA = confidence;
  return true;
}

void vde_Detector::placeRefGraph(const vde_DetInfo& infoA, egp_SpatialGraph& graphA) const {
  graphA = refGraph(infoA.gdxE);
  vde_placePosedGraph(infoA, width(), height(), graphA);
}
