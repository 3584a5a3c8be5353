#include "tracking/vde/Detector.h"

const egp_SpatialGraph& vde_Detector::refGraph() const {
  throw ert_Error("%s:\nfunction is not implemented in %s", "const egp_SpatialGraph& vde_Detector::refGraph() const",
                  classId().name());
}

void vde_Detector::createHeatMap(const eim_Image&, eim_Image&) const {
  throw ert_Error("%s:\nFunction is not available in %s",
                  "void vde_Detector::createHeatMap( const eim_Image& inImageA, eim_Image& outImageA ) const",
                  classId().name());
}

int32 vde_Detector::process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const {
  if (const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA)) return process(*image, regionA, infoArrA);
  throw ert_Error(
      "%s:\n%s is not handled in %s",
      "int32 process( const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA ) const",
      imageA.classId().name(), classId().name());
}

int32 vde_Detector::process(const eim_ByteImage& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const {
  return process(static_cast<const eim_Image&>(imageA), regionA, infoArrA);
}

bool vde_Detector::graph(const vde_DetInfo& infoA, const eim_Image&, egp_SpatialGraph& graphA, float* confA) const {
  if (!graph(infoA, graphA)) return false;
  if (confA) *confA = infoA.actE;
  return true;
}
