#include "tracking/epi/SectionCnvs.h"

void epi_SectionCnv::typeFields(ebs_Fields& fieldsA) {
  fieldsA("action type =        ", actionTypeE);
  fieldsA("image section type = ", imageSectionTypeE);
}

void epi_SectionCnv::idFields(ebs_Fields& fieldsA) {
  fieldsA("in image id =        ", inImageIdE);
  fieldsA("in image info id =   ", inImageInfoIdE);
  fieldsA("out image id =       ", outImageIdE);
  fieldsA("out image info id =  ", outImageInfoIdE);
}

void epi_SectionCnv::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  const eim_ImagePtr image(&carrier.image(inImageIdE));
  const auto info = inImageInfoIdE == epi_UNUSED ? ert_make<eim_ImageInfo>()
                                                 : ert_make<eim_ImageInfo>(carrier.imageInfo(inImageInfoIdE));
  if (actionTypeE != epi_ENFORCE && doneFlag(*info)) {
    carrier.set(outImageIdE).share(image);
  } else {
    const auto outImage = ert_make<eim_ByteImage>();
    convert(*image, *info, *outImage);
    carrier.set(outImageIdE).share(outImage);
    doneFlag(*info) = true;
  }
  if (outImageInfoIdE != epi_UNUSED) carrier.set(outImageInfoIdE).share(info);
}

const ets_Float2DVecArr& epi_SectionCnv::polygon(const eim_ImageInfo& infoA) const {
  if (infoA.boundingPolygonE.size() > 0) return infoA.boundingPolygonE;
  throw ert_Error("void %s::inProcess() const: no bounding polygon available", classId().name());
}

void epi_SectionCnv::refuseSectionType() const {
  throw ert_Error("void %s::inProcess() const: unhandled image section type %s", classId().name(),
                  epi_name(imageSectionTypeE));
}

void epi_HstEquCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(200, staticClassId());
  typeFields(fieldsA);
  idFields(fieldsA);
  fieldsA("histogram equalization:\n", histEqualizationE);
  endComment(fieldsA, staticClassId());
}

void epi_HstEquCnv::inProcess() const {
  epi_require(dcr(), inImageIdE, "input image");
  epi_require(dcr(), inImageInfoIdE, "input image info");
  epi_SectionCnv::inProcess();
}

void epi_HstEquCnv::convert(const eim_Image& imageA, const eim_ImageInfo& infoA, eim_Image& outImageA) const {
  switch (imageSectionTypeE) {
    case epi_WHOLE_IMAGE:
      return histEqualizationE.equalize(imageA, imageA.rect(), outImageA);
    case epi_BOUNDING_BOX:
      return histEqualizationE.equalize(imageA, ets_IntRect(infoA.boundingBoxE), outImageA);
    case epi_BOUNDING_POLYGON: {
      ets_FloatPolygon section;
      section.append(polygon(infoA));
      return histEqualizationE.equalize(imageA, section, outImageA);
    }
    default:
      refuseSectionType();
  }
}

void epi_BckSupCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(200, staticClassId());
  typeFields(fieldsA);
  fieldsA("background suppression:\n", backgrSupprE);
  idFields(fieldsA);
  fieldsA("sub bounding box:\n", subBoundingBoxE);
  endComment(fieldsA, staticClassId());
}

void epi_BckSupCnv::convert(const eim_Image& imageA, const eim_ImageInfo& infoA, eim_Image& outImageA) const {
  switch (imageSectionTypeE) {
    case epi_WHOLE_IMAGE:
      return backgrSupprE.suppress(imageA, ets_IntPolygon(eim_relativeRect(imageA.rect(), subBoundingBoxE)), outImageA);
    case epi_BOUNDING_BOX:
      return backgrSupprE.suppress(imageA, ets_IntPolygon(eim_relativeRect(infoA.boundingBoxE, subBoundingBoxE)),
                                   outImageA);
    case epi_BOUNDING_POLYGON:
      return backgrSupprE.suppress(imageA, ets_IntPolygon(polygon(infoA)), outImageA);
    default:
      refuseSectionType();
  }
}
