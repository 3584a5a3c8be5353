#include "tracking/vde/LocalDetector.h"

const eim_ByteImage& vde_LocalDetector::byteImage(const eim_Image& imageA) const {
  if (const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA)) return *image;
  throw ert_Error("%s:\n%s is not handled in %s",
                  "float vde_LocalDetector::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
                  "egp_SpatialGraph& outGraphA ) const",
                  imageA.classId().name(), classId().name());
}
