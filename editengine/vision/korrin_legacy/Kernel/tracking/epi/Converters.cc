#include "tracking/epi/Converters.h"

#include "foundation/ebs/Limits.h"

void epi_checkImageSize(ebs_Fields& fieldsA, int32 widthA, int32 heightA, int32 imagesA) {
  if (!fieldsA.reading()) return;
  const double pixels = double(widthA) * heightA;
  if (std::max(widthA, heightA) > epi_MAX_IMAGE_SIDE || pixels > ebs_MAX_PIXELS / 16 ||
      pixels * imagesA > ebs_MAX_PIXELS / 4) {
    fieldsA.error("%i images of %i x %i pixels are too large", imagesA, widthA, heightA);
  }
}

void epi_require(const epi_CommonDCR& carrierA, epi_DCRID idA, const char* whatA) {
  if (!carrierA.contains(idA)) throw ert_Error("%s '%s' not found in data carrier", whatA, epi_name(idA));
}

eim_ImageInfoPtr epi_framedInfo(const eim_ImageInfo& infoA, const egp_SpatialGraph& graphA) {
  const auto info = ert_make<eim_ImageInfo>(infoA);
  info->boundingBoxE = graphA.boundingBox();
  info->boundingPolygonE.clear();
  for (const ets_Float2DVec& position : graphA.cluster2D()) info->boundingPolygonE.append(position);
  return info;
}
