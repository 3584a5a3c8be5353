#pragma once

#include "images/eim/BackgrSuppr.h"
#include "images/eim/HistEqualization.h"
#include "tracking/epi/Converters.h"

// Prepare an image for detectors, going by a section of it such as the face that was found, and note in its image info
// that it was done.

// What both converters below have in common.
class epi_SectionCnv : public epi_Module {
 public:
  // Other than epi_ENFORCE: an image that was prepared already stays as it is.
  epi_ActionType actionTypeE = epi_ENFORCE;
  // epi_WHOLE_IMAGE, or the box or the polygon of the image info.
  epi_ImageSectionType imageSectionTypeE;
  epi_DCRID inImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID outImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoIdE = epi_MAIN_IMAGE_INFO;

 protected:
  explicit epi_SectionCnv(epi_ImageSectionType typeA) : imageSectionTypeE(typeA) { processApprovedOnlyE = false; }

  void typeFields(ebs_Fields& fieldsA);
  void idFields(ebs_Fields& fieldsA);

  void inProcess() const override;
  // The flag of an image info that says that it was done.
  virtual bool& doneFlag(eim_ImageInfo& infoA) const = 0;
  virtual void convert(const eim_Image& imageA, const eim_ImageInfo& infoA, eim_Image& outImageA) const = 0;

  // The polygon of the info; throws when it has none.
  const ets_Float2DVecArr& polygon(const eim_ImageInfo& infoA) const;
  [[noreturn]] void refuseSectionType() const;
};

// Equalises the histogram of the section.
class epi_HstEquCnv : public epi_SectionCnv {
  ebs_CLASS(epi_HstEquCnv);

  epi_HstEquCnv() : epi_SectionCnv(epi_BOUNDING_BOX) {}

  void fields(ebs_Fields& fieldsA) override;

  eim_HistEqualization histEqualizationE;

 protected:
  void inProcess() const override;
  bool& doneFlag(eim_ImageInfo& infoA) const override { return infoA.histogramEqualizationE; }
  void convert(const eim_Image& imageA, const eim_ImageInfo& infoA, eim_Image& outImageA) const override;
};

// Tones down what lies outside the section. The image infos may be epi_UNUSED.
class epi_BckSupCnv : public epi_SectionCnv {
  ebs_CLASS(epi_BckSupCnv);

  epi_BckSupCnv() : epi_SectionCnv(epi_BOUNDING_POLYGON) {}

  void fields(ebs_Fields& fieldsA) override;

  eim_ToneDownBckSpp backgrSupprE;
  ets_FloatRect subBoundingBoxE{0, 0, 1, 1};  // the part of the section to keep, when it is no polygon

 protected:
  bool& doneFlag(eim_ImageInfo& infoA) const override { return infoA.backgroundSuppressionE; }
  void convert(const eim_Image& imageA, const eim_ImageInfo& infoA, eim_Image& outImageA) const override;
};
