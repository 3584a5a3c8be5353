#include "tracking/vde/LocalDetector.h"

float vde_LocalDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  if (const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA))
    return process(*image, inGraphA, outGraphA);
  throw ert_Error("%s:\n%s is not handled in %s",
                  "float vde_LocalDetector::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
                  "egp_SpatialGraph& outGraphA ) const",
                  imageA.classId().name(), classId().name());
}

float vde_LocalDetector::process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  return process(static_cast<const eim_Image&>(imageA), inGraphA, outGraphA);
}
